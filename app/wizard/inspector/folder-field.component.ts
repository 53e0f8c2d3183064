/*
 * Lets somebody choose a folder, checks and reads its usable files, and previews the collections
 * or products they stand for. `select` keeps a fixed order: check first, then read, then put the
 * result into `files`, from which the preview is computed again. A failed check or an empty choice
 * leaves the earlier files in place. Nothing is uploaded or created here: whoever owns `files`
 * gets texts and data URLs, together with the paths that carry the names and prices.
 */
import { Component, computed, inject, input, model } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { newId } from '#domain/documents';
import {
  type QuickFolderFile,
  fetchContentNameWithoutIndex,
  fetchOptions,
  fetchProductBasePrice,
  fetchProductName,
  returnContainerPaymentConfig,
  returnHydratedCollections,
  returnHydratedContainers,
  withWrongInterval,
} from '#domain/library/quick-folders';
import { moneyWriter } from '../../core/money';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ListRowComponent } from '../../kit/list-row.component';
import { MediaUploadService } from '../../kit/media/media-upload.service';
import { chooseFolder, readDataUrl } from '../../platform/files/device-files';
import { Overlays } from '../../platform/overlays/overlays.service';
import { devicePlatforms } from '../../platform/phone/device';

/** A folder of this computer that becomes pages or products, and what will be made of it. The names of its files say that. */
@Component({
  selector: 'app-folder-field',
  imports: [IonButton, IonIcon, IonList, ListRowComponent],
  template: `
    <ion-button expand="block" fill="outline" (click)="select()">
      <ion-icon slot="start" name="folder" aria-hidden="true" />{{ files()?.length ? 'Select another folder' : 'Select folder' }}
    </ion-button>
    @if (files()?.length) {
      <ion-list>
        @for (one of collections(); track one.name) {
          <app-list-row
            [icon]="one.image ? null : 'folder'"
            [image]="one.image"
            [heading]="one.name"
            [line]="one.line"
            [note]="one.price"
          />
        }
      </ion-list>
    } @else {
      @if (isPhone) {
        <p>Few phones have folders to choose from. You can go on without one, and come back to this step on a computer.</p>
      } @else if (of() === 'content') {
        <p>Quickly create collections of content by creating a <b>content folder</b> on your computer.</p>
        <p>Inside the content folder create <b>content collection</b> folders.</p>
        <p>
          If you intend to charge (either 1 off or recurring) for the content you can add a price to the collection folder. Eg.
          "<b>name$price</b>" or "<b>name$price-interval</b>". Valid intervals are "week"/"month"/"year". If your content is free simply
          don't include a price.
        </p>
        <p>Inside each content collection folder add a folder representing each piece of content. <b>01Welcome</b></p>
        <p>Inside each content folder add <b>.txt, .mp4, .png or .jpeg files</b> which include your content.</p>
        <ul aria-label="Examples">
          <li>Content/FAQ's/01Welcome/welcome.txt</li>
          <li>Content/FAQ's/02Starting Out/start.mp4</li>
          <li>Content/Course$10/01Part1/course1.mp4</li>
          <li>Content/OnlineMembership$10-week/01Exercise1/video.mp4</li>
        </ul>
      } @else {
        <p>Quickly create multiple products by creating a <b>products folder</b> on your computer.</p>
        <p>Inside the products folder create <b>product collection folders</b>.</p>
        <p>Inside each product collection folder add <b>.png or .jpeg images</b> of your products.</p>
        <p>Name each image as: "<b>name$baseprice</b>"</p>
        <p>If your product has options you can add them to the end of the file name separated with underscores.</p>
        <p>Eg "name$baseprice<b>_option$addprice_option$addprice</b>"</p>
        <p>Options can be categorised by adding <b>(category)</b> after each option name.</p>
        <ul aria-label="Examples">
          <li>Products/Outerwear/Hoodie$99_Sm$0_Md$0.jpeg</li>
          <li>Products/Coffees/Cappuccino$5_Sm(size)$0_Md(size)$1_Lg(size)$1.5.png</li>
        </ul>
      }
    }
  `,
  styles: `
    p,
    ul {
      margin: var(--space-12) 0 0;
      font-size: var(--text-14);
      line-height: 1.5;
    }
    ul {
      padding: 0;
      list-style: none;
      color: var(--muted);
      overflow-wrap: anywhere;
    }
  `,
})
export class FolderFieldComponent {
  protected readonly money = moneyWriter();
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly uploads = inject(MediaUploadService);
  /**
   * Only swaps the long instructions for a short hint. The button stays, so a phone that can
   * choose a folder still may.
   */
  protected readonly isPhone = devicePlatforms().includes('mobile');

  readonly of = input.required<'content' | 'product'>();
  /**
   * Undefined and an empty list mean the same here: no folder yet, so the template shows the
   * instructions instead of the preview.
   */
  readonly files = model.required<readonly QuickFolderFile[] | undefined>();

  /**
   * Both readers return the same kind of row, so the template needn't know which one ran. The
   * row's name is also its `track` key in the list.
   */
  protected readonly collections = computed(() => (this.of() === 'content' ? contentIn : productsIn)(this.files() ?? [], this.money));

  protected async select() {
    const picked = await chooseFolder();
    // An empty choice ends before `files` is touched, so the folder chosen earlier stays.
    if (!picked.length) return;
    // Only files that would be used are checked. A huge video in a products folder stops nobody,
    // as `taken` drops it anyway.
    const problem = this.problemIn(picked.filter((file) => isUsed(file, this.of())));
    if (problem) return this.feedback.presentAlert('Not taken', null, problem);
    // All files are read at once behind the busy overlay. `taken` answers null instead of
    // throwing, because a single rejection would make `Promise.all` lose the whole folder.
    const read = await this.overlays.busy(() => Promise.all(picked.map((file) => taken(file, this.of()))));
    const files = read.filter((file) => file !== null);
    if (!files.length) return this.feedback.presentToast('This folder has nothing that can be used here.', 3000);
    // Paths are compared as plain text, character by character, so "10End" comes before "2Middle".
    // That is why the examples number their folders with two digits: "02" sorts before "10".
    this.files.set(files.sort((a, b) => (a.webkitRelativePath < b.webkitRelativePath ? -1 : 1)));
  }

  /** What would stop the installation half-way. */
  private problemIn(files: readonly File[]): string | null {
    // Sizes are checked first and end the check, so wrong intervals are only told once no file is
    // too large.
    const large = files.filter((file) => !this.uploads.isSmallEnough(file)).map(({ webkitRelativePath }) => webkitRelativePath);
    if (large.length) return `A file can have 50 MB at most. Larger than that: ${large.join(', ')}.`;
    // Only content folders are asked for an interval; for products the list stays empty and the
    // answer is null.
    const wrong = this.of() === 'content' ? withWrongInterval(files) : [];
    return wrong.length ? `People subscribe for a week, month or year. Not so in: ${wrong.join(', ')}.` : null;
  }
}

/**
 * Tested with `includes`, since a type can carry more than the bare name, as in
 * "text/plain;charset=utf-8".
 */
const isText = ({ type }: File) => type.includes('text/plain');

/** Whether something is made of a file of this kind. */
const isUsed = (file: File, of: 'content' | 'product') =>
  /jpeg|png/.test(file.type) || (of === 'content' && (file.type.includes('mp4') || isText(file)));

/** With what it holds. Null for what isn't used, and for what can't be read. */
async function taken(file: File, of: 'content' | 'product'): Promise<QuickFolderFile | null> {
  const { name, type, webkitRelativePath } = file;
  try {
    // `select` passes the whole folder, not just the files it checked, so the unused ones are
    // sorted out here before anything is read.
    if (!isUsed(file, of)) return null;
    // The result has either `text` or `url`, never both. The three properties are named one by one
    // because spreading a File copies none of them: they are getters of its prototype.
    return { name, type, webkitRelativePath, ...(isText(file) ? { text: await file.text() } : { url: await readDataUrl(file) }) };
  } catch (error) {
    // One unreadable file is left out with a warning, and the others still count. Only if nothing
    // is left does `select` tell the user.
    console.warn(`${webkitRelativePath} can't be read.`, error);
  }
  return null;
}

/**
 * One row of the preview. Without an image the template shows a folder icon instead.
 */
interface Made {
  name: string;
  image?: string;
  line: string;
  price?: string;
}

/**
 * The functions below stand outside the class, so they are handed the component's money writer
 * instead of reaching for it.
 */
type Written = (amount: number | null) => string;

/**
 * One row for each container: its name without the payment part, its contents in one line, and its
 * price if it has one.
 */
const contentIn = (files: readonly QuickFolderFile[], money: Written): Made[] =>
  returnHydratedContainers(files).map(({ name, content }) => {
    const { containerName, productPrice, subscribablePrice, subscribableInterval } = returnContainerPaymentConfig(name);
    // Holds any interval, not just months: a subscribablePrice of 10 with the interval "week"
    // gives the written amount followed by "/week". The test is for null, so a price of 0 is still
    // written.
    const monthly = subscribablePrice === null ? undefined : `${money(subscribablePrice)}/${subscribableInterval}`;
    // A one-off price wins over a subscription. With neither, `price` is undefined and the row has
    // no note.
    return {
      name: containerName,
      line: content.map(fetchContentNameWithoutIndex).join(', '),
      price: productPrice === null ? monthly : money(productPrice),
    };
  });

/**
 * The heading counts the products, so a collection "Coffees" with three images reads "Coffees
 * (3)". Prices stand in the line beside each product, and `price` stays unset.
 */
const productsIn = (files: readonly QuickFolderFile[], money: Written): Made[] =>
  returnHydratedCollections(files).map(({ name, image, products }) => ({
    image,
    name: `${name} (${products.length})`,
    line: products.map((file) => described(file, money)).join(', '),
  }));

/** "Hoodie $99 (Sm: +$0, Md: +$0)" */
function described(file: QuickFolderFile, money: Written): string {
  // Only the name and price of an option are used for the preview. Each price is an addition to
  // the base price, hence the plus sign.
  const options = fetchOptions(file, newId).map(({ name, price }) => `${name}: +${money(price)}`);
  return `${fetchProductName(file)} ${money(fetchProductBasePrice(file))}${options.length ? ` (${options.join(', ')})` : ''}`;
}
