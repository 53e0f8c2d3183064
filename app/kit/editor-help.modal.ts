import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { AuthService } from '../core/auth.service';
import { Overlays } from '../platform/overlays/overlays.service';
import { ModalHeaderComponent } from './modal-header.component';

export interface Help {
  /** The page's own title without one. */
  heading?: string;
  /** What the page is for and what its buttons do. A word between colons is an icon's name, as in "press the :add-circle: button". */
  paragraphs: readonly string[];
  /** The lessons that go with the page. */
  lessons: string;
}

/** What a staff page is for, and the way to its lessons. */
@Component({
  selector: 'app-editor-help',
  imports: [IonButton, IonContent, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="help()?.heading ?? heading()" [badge]="badge()" />
    <ion-content>
      <div class="page">
        @for (paragraph of help()?.paragraphs; track paragraph) {
          <p>
            @for (part of paragraph.split(iconName); track $index; let odd = $odd) {
              @if (odd) {
                <ion-icon [name]="part" [attr.aria-label]="part" />
              } @else {
                {{ part }}
              }
            }
          </p>
        }
        <ion-button expand="block" fill="outline" color="medium" (click)="toLessons()">
          <ion-icon slot="start" name="videocam" aria-hidden="true" />Lessons
        </ion-button>
      </div>
    </ion-content>
  `,
  styles: `
    p {
      line-height: 1.6;
    }
    p ion-icon {
      vertical-align: text-bottom;
      font-size: 1.25em;
    }
    .page ion-button {
      margin-top: var(--space-24);
    }
  `,
})
export class EditorHelpModal {
  protected readonly overlays = inject(Overlays);
  private readonly auth = inject(AuthService);
  protected readonly iconName = /:([a-z-]+):/;

  readonly heading = input('');
  readonly badge = input('Editor');
  readonly help = input<Help>();

  protected async toLessons() {
    await this.overlays.closeModal();
    await this.auth.toLessons(this.help()?.lessons ?? '');
  }
}
