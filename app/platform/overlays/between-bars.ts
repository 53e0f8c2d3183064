const feet = 'ion-footer, app-tabbar, ion-fab[vertical=bottom], [data-foot]';

/** How wide a toast is at most, and how tall if it says much. */
const [width, height] = [700, 120];

/** How much of the upper and the lower end of the screen is taken by bars over which a toast would lie. */
function bars() {
  const boxes = (kind: string) =>
    [...document.querySelectorAll(kind)]
      .map((element) => element.getBoundingClientRect())
      .filter((box) => box.height && box.left < (innerWidth + width) / 2 && box.right > (innerWidth - width) / 2);
  const headers = boxes('ion-header').filter(({ top }) => top < height);
  const footers = boxes(feet).filter(({ bottom }) => bottom > innerHeight - height);
  return {
    top: Math.max(0, ...headers.map(({ bottom }) => bottom)),
    bottom: innerHeight - Math.min(innerHeight, ...footers.map(({ top }) => top)),
  };
}

/**
 * Keeps a toast off the way back and the buttons at the foot, which are what people need next, also on pages that open meanwhile. The
 * control kit has it keep clear of the screen's unsafe ends, so the bars count as part of these.
 */
export async function presentBetweenBars(toast: HTMLIonToastElement): Promise<void> {
  const place = () => {
    for (const [end, size] of Object.entries(bars())) {
      if (size) toast.style.setProperty(`--ion-safe-area-${end}`, `${size}px`);
      else toast.style.removeProperty(`--ion-safe-area-${end}`);
    }
  };
  place();
  const following = setInterval(place, 200);
  void toast.onDidDismiss().finally(() => clearInterval(following));
  await toast.present();
}
