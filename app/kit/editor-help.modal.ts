import { Component, inject, input } from '@angular/core';
import { IonBadge, IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonTitle, IonToolbar } from '@ionic/angular';
import { AuthService } from '../core/auth.service';
import { Overlays } from '../core/overlays.service';

export interface Help {
  /** A word between colons is an icon's name, as in "press the :add-circle: button". */
  paragraphs: readonly string[];
  /** The lessons that go with the page. */
  lessons: string;
}

/** What a staff page is for, and the way to its lessons. */
@Component({
  selector: 'app-editor-help',
  imports: [IonBadge, IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-title>
          {{ heading() }} <ion-badge color="light">{{ badge() }}</ion-badge>
        </ion-title>
        <ion-buttons slot="end">
          <ion-button aria-label="Close" (click)="overlays.closeModal()"
            ><ion-icon slot="icon-only" name="close" aria-hidden="true"
          /></ion-button>
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="page">
        @for (paragraph of help()?.paragraphs; track paragraph) {
          <p>
            @for (part of paragraph.split(':'); track $index; let odd = $odd) {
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
  `,
})
export class EditorHelpModal {
  protected readonly overlays = inject(Overlays);
  private readonly auth = inject(AuthService);

  readonly heading = input('');
  readonly badge = input('Editor');
  readonly help = input<Help>();

  protected async toLessons() {
    await this.overlays.closeModal();
    await this.auth.toLessons(this.help()?.lessons ?? '');
  }
}
