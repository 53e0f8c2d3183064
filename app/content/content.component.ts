/*
 * Shows a list of code blocks together with their scripts, either stacked or as slides. The list
 * goes through a computed that compares by content, then to runningCode, and the template draws
 * only what that hands back, so nothing appears until it gives a list. The layout is worked out
 * from the same running list, so markup and settings belong together. A single block is drawn
 * without a carousel. With more, the segment and the carousel share one index signal, and either
 * may move the other.
 */
import { Component, ViewEncapsulation, booleanAttribute, computed, input, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { type CodeBlock, blocksLayout, returnCombinedContent } from '#domain/code-blocks';
import { compareValues } from '#domain/queries';
import { SanitizePipe } from '../core/sanitize.pipe';
import { devicePlatforms } from '../platform/phone/device';
import { CarouselComponent } from './carousel.component';
import { runningCode } from './running-code';

/** Blocks that staff wrote, with their scripts: as slides, or one below the other. A block that is saved starts again. */
@Component({
  selector: 'app-content',
  imports: [CarouselComponent, IonCard, IonIcon, IonLabel, IonSegment, IonSegmentButton, SanitizePipe],
  encapsulation: ViewEncapsulation.None,
  template: `
    @if (running(); as blocks) {
      @if (layout().stacked || blocks.length === 1) {
        @for (block of blocks; track $index) {
          @if (card() && !layout().stacked) {
            <ion-card class="markdownCard" [innerHTML]="returnCombinedContent(block) | sanitize: blocks" />
          } @else {
            <div [innerHTML]="returnCombinedContent(block) | sanitize: blocks"></div>
          }
        }
      } @else if (blocks.length) {
        @if (showTitleSegment()) {
          <ion-segment
            [color]="layout().segmentColor"
            [scrollable]="layout().segmentScrollable"
            [style.padding]="isIos ? layout().segmentPaddingIos : layout().segmentPaddingMd"
            [value]="activeSlide()"
            (ionChange)="activeSlide.set(+$event.detail.value!)"
          >
            @for (block of blocks; track $index) {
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
        <app-carousel [slides]="blocks" autoHeight [(active)]="activeSlide">
          <ng-template let-block>
            @if (card()) {
              <ion-card class="markdownCard" [innerHTML]="returnCombinedContent(block) | sanitize: blocks" />
            } @else {
              <div class="markdownNoCard" [innerHTML]="returnCombinedContent(block) | sanitize: blocks"></div>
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
  `,
})
export class ContentComponent {
  /**
   * A new array with equal blocks may be passed at any time, as the comparison below absorbs it.
   */
  readonly contentItems = input<readonly CodeBlock[]>([]);
  /** Whether each slide is a card. */
  readonly card = input(true);
  /**
   * The bare attribute counts as true through booleanAttribute, so noSegment without a value hides
   * the segment.
   */
  readonly noSegment = input(false, { transform: booleanAttribute });

  /**
   * Read once when the component is created; it only picks which of the layout's two segment
   * paddings applies.
   */
  protected readonly isIos = devicePlatforms().includes('ios');

  /**
   * When compareValues gives 0 the computed keeps its old array, so what depends on it isn't
   * notified. Without this, each equal copy from a parent would count as a change for runningCode
   * below.
   */
  private readonly blocks = computed(() => this.contentItems(), { equal: (a, b) => compareValues(a, b) === 0 });
  /**
   * A block without scripts counts as an empty list, which keeps one entry for each block, in the
   * same order.
   */
  protected readonly running = runningCode(this.blocks, (blocks) => blocks.map(({ scripts }) => scripts ?? []));
  protected readonly layout = computed(() => blocksLayout(this.running() ?? []));
  /**
   * One block with neither title nor icon hides the whole segment, since its button would be
   * blank: of three blocks with titles "A", "B" and none, no buttons are shown.
   */
  protected readonly showTitleSegment = computed(
    () => !this.noSegment() && this.running()?.every(({ title, headingIcon }) => title || headingIcon),
  );
  /**
   * Counted from 0. The segment's value is turned into a number with + before it is set, as the
   * carousel is bound to the same signal.
   */
  protected readonly activeSlide = signal(0);
  protected readonly returnCombinedContent = returnCombinedContent;
}
