import { Component, ViewEncapsulation, booleanAttribute, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { type CodeBlock, blocksLayout, returnCombinedContent } from '#domain/code-blocks';
import { compareValues } from '#domain/queries';
import { PagesService } from '../core/pages.service';
import { SanitizePipe } from '../core/sanitize.pipe';
import { devicePlatforms } from '../platform/phone/device';
import { CarouselComponent } from './carousel.component';
import { defineKitElements } from './kit-elements';

/** Blocks that staff wrote, with their scripts: as slides, or one below the other. A block that is saved starts again. */
@Component({
  selector: 'app-content',
  imports: [CarouselComponent, IonCard, IonIcon, IonLabel, IonSegment, IonSegmentButton, SanitizePipe],
  encapsulation: ViewEncapsulation.None,
  template: `
    @if (display()) {
      @if (layout().stacked || blocks().length === 1) {
        @for (block of blocks(); track $index) {
          @if (card() && !layout().stacked) {
            <ion-card class="markdownCard" [innerHTML]="returnCombinedContent(block) | sanitize" />
          } @else {
            <div [innerHTML]="returnCombinedContent(block) | sanitize"></div>
          }
        }
      } @else if (blocks().length) {
        @if (showTitleSegment()) {
          <ion-segment
            [color]="layout().segmentColor"
            [scrollable]="layout().segmentScrollable"
            [style.padding]="isIos ? layout().segmentPaddingIos : layout().segmentPaddingMd"
            [value]="activeSlide()"
            (ionChange)="activeSlide.set(+$event.detail.value!)"
          >
            @for (block of blocks(); track $index) {
              <ion-segment-button [value]="$index">
                @if (block.headingIcon) {
                  <ion-icon [name]="block.headingIcon" aria-hidden="true" />
                }
                @if (block.title) {
                  <ion-label>{{ block.title }}</ion-label>
                }
              </ion-segment-button>
            }
          </ion-segment>
        }
        <app-carousel [slides]="blocks()" autoHeight [(active)]="activeSlide">
          <ng-template let-block>
            @if (card()) {
              <ion-card class="markdownCard" [innerHTML]="returnCombinedContent(block) | sanitize" />
            } @else {
              <div class="markdownNoCard" [innerHTML]="returnCombinedContent(block) | sanitize"></div>
            }
          </ng-template>
        </app-carousel>
      }
    }
  `,
  styles: `
    app-content {
      display: block;
      min-width: 0;
    }
    .markdownCard,
    .markdownNoCard {
      flex: 1;
      min-width: 0;
      margin: 0;
    }
    /* For videos in frames */
    .videoWrapper {
      position: relative;
      height: 0;
      padding-top: 25px;
      padding-bottom: 56.25%;
    }
    .videoWrapper iframe {
      position: absolute;
      top: 0;
      left: 0;
      width: 100%;
      height: 100%;
    }
  `,
})
export class ContentComponent {
  readonly contentItems = input<readonly CodeBlock[]>([]);
  /** Whether each slide is a card. */
  readonly card = input(true);
  readonly noSegment = input(false, { transform: booleanAttribute });

  private readonly pages = inject(PagesService);
  protected readonly isIos = devicePlatforms().includes('ios');

  protected readonly blocks = computed(() => this.contentItems(), { equal: (a, b) => compareValues(a, b) === 0 });
  protected readonly layout = computed(() => blocksLayout(this.blocks()));
  protected readonly showTitleSegment = computed(
    () => !this.noSegment() && this.blocks().every(({ title, headingIcon }) => title || headingIcon),
  );
  protected readonly activeSlide = signal(0);
  /** Whether the scripts are in that come before the markup. */
  protected readonly display = signal(false);
  protected readonly returnCombinedContent = returnCombinedContent;

  constructor() {
    effect((onCleanup) => {
      const blocks = this.blocks();
      const showing = {};
      onCleanup(() => void this.pages.removeScripts(showing));
      untracked(() => void this.start(blocks, showing));
    });
  }

  private showing?: object;

  private async start(blocks: readonly CodeBlock[], showing: object): Promise<void> {
    this.showing = showing;
    this.display.set(false);
    const code = JSON.stringify(blocks);
    await Promise.all([
      defineKitElements([code]).catch((error: unknown) => console.error(error)),
      ...blocks.map(({ scripts }) => scripts?.length && this.pages.defineScriptsHandler(scripts, showing)),
    ]);
    if (this.showing === showing) this.display.set(true);
  }
}
