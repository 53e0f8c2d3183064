/*
 * Shows the pressable elements of a page section and carries out what a press on them means. The
 * section helper supplies the elements, and the layout values are computed from these, the content
 * record and the screen width. A press first starts earning and reports completion, then does one
 * main action: turn the page, export, or follow the element's target. The message to the person
 * comes last, because it can depend on whether joining a group succeeded. Guests take a detour
 * through signing in before that.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { acts, displayOf, gridColumns, lineLook, slidesPerView } from '#domain/cta-format';
import { isMap } from '#domain/encoding';
import { pressTarget } from '#domain/dynamic-elements';
import { AuthService } from '../core/auth.service';
import { ownAddress } from '../core/own-address';
import { TimerService } from '../core/timer.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { windowWidth } from '../core/window-width';
import { EmptyComponent } from '../kit/empty.component';
import { PictureDirective } from '../kit/picture.directive';
import { openInBrowser } from '../platform/phone/browser';
import { RewardProgramsService } from '../rewards/reward-programs.service';
import { CarouselComponent } from './carousel.component';
import { CtaTileComponent } from './cta-tile.component';
import { DynamicCtaHelpersService } from './dynamic-cta-helpers.service';
import { GuestsPress } from './guests-press';
import { PressDirective } from './press.directive';
import { sectionElements } from './section-elements';
import { SwipeDeckComponent } from './swipe-deck.component';
import { Templates } from './templates.service';

/**
 * What people can press in a section of a page, in the display that staff chose. It reads by itself what a section finds in
 * the database; when that fails, the section is empty or says so, and the page around it stands.
 */
@Component({
  selector: 'app-content-cta',
  imports: [
    CarouselComponent,
    CtaTileComponent,
    EmptyComponent,
    IonBadge,
    IonButton,
    IonCard,
    IonChip,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSpinner,
    IonThumbnail,
    NgTemplateOutlet,
    PictureDirective,
    PressDirective,
    SwipeDeckComponent,
  ],
  templateUrl: './content-cta.component.html',
  styleUrl: './content-cta.component.css',
  host: { '[attr.data-display]': 'display()' },
})
export class ContentCtaComponent {
  readonly content = input.required<ContentPageRecord>();
  /** Of the screen to show it for, where that isn't this one. */
  readonly screenWidth = input<number>();
  readonly engagementCompleted = output<true>();
  /** The address that was followed. */
  readonly engagementCtaClicked = output<string | null>();

  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly guests = inject(GuestsPress);
  private readonly helpers = inject(DynamicCtaHelpersService);
  private readonly rewards = inject(RewardProgramsService);
  private readonly router = inject(Router);
  private readonly templates = inject(Templates);
  private readonly timer = inject(TimerService);

  protected readonly section = sectionElements(this.content, () => this.screenWidth() !== undefined);
  protected readonly elements = this.section.elements;
  protected readonly display = computed(() => displayOf(this.content()));
  protected readonly lines = computed(() => this.elements().map((element) => ({ element, look: lineLook(element, this.content()) })));
  /**
   * A width that was passed in wins over the real window, so the layout can be worked out for
   * another screen.
   */
  protected readonly perView = computed(() => slidesPerView(this.content(), this.screenWidth() ?? windowWidth()));
  /**
   * Dots appear only when there is something to swipe to: three elements with three in view show
   * none, a fourth brings them.
   */
  protected readonly dots = computed(() => !this.content().ctaSlidesHidePager && this.elements().length > this.perView());
  /** Other elements begin with the first slide. */
  protected readonly slide = linkedSignal({ source: this.elements, computation: () => 0 });
  protected readonly columns = (element: CtaElement) => gridColumns(element, this.content());
  protected readonly acts = acts;

  /**
   * An arrow function in a field keeps its "this" when it is handed on as a value.
   */
  protected readonly readOn = () => this.section.turn('next');

  /**
   * Everything that a press does. Only paging and opening a browser are waited for, and before it is said, whether it let somebody in. Guests
   * are let in once they have signed in.
   */
  readonly pressCta = async (element: CtaElement): Promise<void> => {
    const page = this.content().id;
    // Noted before anything is awaited, so the later branch goes by who was signed in at the
    // press.
    const isGuest = !this.auth.uid();
    // Started but not awaited, so a slow answer doesn't hold up the action below. The promise is
    // kept for the message.
    const joined = this.rewards.earnByPress(page, element);
    if (element.showCompleteOnCtaClicked) this.engagementCompleted.emit(true);
    if (element.triggerSequenceNextOnCtaClick && this.timer.subjectTimer()) this.timer.triggerNext.set(true);

    // Only the first match runs. An element with both dynamicLoadMore and dynamicExport turns the
    // page and exports nothing.
    if (element.dynamicLoadMore) await this.section.turn('next');
    else if (element.dynamicPrevious) await this.section.turn('first');
    else if (element.dynamicExport) this.exportRecords();
    else await this.follow(element);

    // For a guest the first attempt's result isn't used. Earning is tried again after signing in,
    // and the message waits for that second result.
    if (element.addToGroup && isGuest) {
      void this.guests.askToSignIn('Sign in to join', () => this.tell(element, this.rewards.earnByPress(page, element, true)));
    } else await this.tell(element, joined);
  };

  private async tell({ addToGroup, alertMessage, showCompleteOnCtaClicked }: CtaElement, joined: Promise<boolean>): Promise<void> {
    // The checks stop early: without a message nothing is awaited, and without a group the message
    // appears whatever became of the earning.
    if (!alertMessage || (addToGroup && !(await joined))) return;
    await this.feedback.presentAlert(showCompleteOnCtaClicked ? 'Complete' : 'Done', alertMessage, '');
  }

  /**
   * Event handlers in the template don't wait for a promise, so failures are caught here instead
   * of ending as unhandled rejections.
   */
  protected press(element: CtaElement): void {
    this.pressCta(element).catch((error: unknown) => console.error(error));
  }

  private exportRecords(): void {
    const records = this.elements().map(({ meta }) => meta);
    // Filled before navigating, since the records travel through this shared array and not through
    // the address. Empty records are dropped, and the copies keep later changes away from the
    // elements' own data.
    this.helpers.export.push(...structuredClone(records.filter((record) => isMap(record) && Object.keys(record).length > 0)));
    void this.router.navigateByUrl('/csv-data-exporter?user=true&autoConfig=true');
  }

  private async follow(element: CtaElement): Promise<void> {
    const target = pressTarget({ ...element, route: ownAddress(element.route) }, this.section.asking(), this.templates.render);
    if (!target) return;
    this.engagementCtaClicked.emit(target.clicked);
    if (target.outside) await openInBrowser(target.outside);
    else if (target.parameters) {
      // "shop" and "/shop" both become "/shop". Without an inside address the path stays empty,
      // and the router then keeps the current page and changes only its parameters.
      const path = target.inside ? [`/${target.inside.replace(/^\//, '')}`] : [];
      // Compared without the query. On "/list?home=a", a target of "list" is the same page and
      // keeps home, while "shop" is elsewhere and gets home as null, which removes it when the
      // parameters are merged. A home among the target's own parameters still wins, because it is
      // spread later.
      const isElsewhere = path.length > 0 && path[0] !== this.router.url.split('?')[0];
      // It names the collection on screen, which would be shown in place of any other page
      const queryParams = isElsewhere ? { home: null, ...target.parameters } : target.parameters;
      void this.router.navigate(path, { queryParams, queryParamsHandling: 'merge' });
    } else void this.router.navigateByUrl(target.inside!);
  }
}
