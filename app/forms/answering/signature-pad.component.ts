/*
 * Puts a signature on a canvas, either drawn through `SignaturePad` or written there from a typed
 * name, and gives it out as a PNG by `picture`. Typing wipes the canvas first, and a drawing with
 * it. Both ways keep `empty` up to date, so a parent can tell whether there is anything to take.
 */
import { Component, ElementRef, afterNextRender, inject, DestroyRef, signal, viewChild } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import SignaturePad from 'signature_pad';

const width = 300;
const height = 200;
/** Sharp on phones, too. */
const scale = 2;

/** Takes a signature: drawn, or typed by whoever has no finger or mouse to draw with. */
@Component({
  selector: 'app-signature-pad',
  imports: [IonInput],
  template: `
    <canvas #canvas role="img" aria-label="Draw your signature here"></canvas>
    <ion-input class="boxed" label="Or type your name" labelPlacement="stacked" #name (ionInput)="write('' + (name.value ?? ''))" />
  `,
  styles: `
    :host {
      display: block;
      width: 300px;
      margin: 0 auto var(--space-24);
    }
    canvas {
      display: block;
      box-sizing: content-box;
      width: 300px;
      height: 200px;
      margin: 0 -1px var(--space-12);
      border: 1px solid var(--ion-border-color);
      background: #ffffff;
      touch-action: none;
      cursor: crosshair;
    }
  `,
})
export class SignaturePadComponent {
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private readonly typed = viewChild.required<IonInput>('name');
  private pad?: SignaturePad;
  readonly empty = signal(true);

  constructor() {
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      // The size comes before the scaling, because setting it resets the context. The canvas gets
      // 600 by 400 pixels and is shown at 300 by 200, and scaling by 2 lets everything after it
      // count in the shown size.
      const canvas = Object.assign(this.canvas().nativeElement, { width: width * scale, height: height * scale });
      canvas.getContext('2d')!.scale(scale, scale);
      const pad = (this.pad = new SignaturePad(canvas));
      pad.addEventListener('endStroke', () => this.empty.set(false));
      destroyed.onDestroy(() => pad.off());
    });
  }

  clear() {
    this.typed().value = '';
    this.write('');
  }

  /**
   * The white behind the canvas is only a style and doesn't get into the PNG.
   */
  picture = () => this.canvas().nativeElement.toDataURL('image/png');

  protected write(name: string) {
    this.pad?.clear();
    // A name of nothing but spaces counts as empty, and so does the '' that `clear` passes in.
    this.empty.set(!name.trim());
    const context = this.canvas().nativeElement.getContext('2d')!;
    context.font = 'italic 36px cursive';
    context.textAlign = 'center';
    context.fillStyle = '#000000';
    // The middle is at 150, 100. A name wider than 260 is squeezed to fit, which leaves 20 free at
    // either side.
    context.fillText(name, width / 2, height / 2, width - 40);
  }
}
