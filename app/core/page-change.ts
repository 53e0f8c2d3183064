import type { AnimationBuilder } from '@ionic/core';
import { createAnimation } from '@ionic/core/components';

const shown = { opacity: 1, transform: 'none' };
const gone = { opacity: 0, transform: 'translateX(32px)' };

/**
 * The page transition: pages fade in and out, and the content moves a little. Shared header parts stay in place, unlike in the control
 * kit's own transition.
 */
export const changePage: AnimationBuilder = (_outlet, { direction, enteringEl, leavingEl }) => {
  const back = direction === 'back';
  const upper: HTMLElement = back ? leavingEl : enteringEl;
  const way = (back ? [shown, gone] : [gone, shown]).map((look, offset) => ({ offset, ...look }));

  const page = createAnimation()
    .addElement(upper)
    .keyframes(way.map(({ offset, opacity }) => ({ offset, opacity })));
  if (back) page.afterStyles({ display: 'none' });
  const content = createAnimation().addElement(upper.querySelectorAll('ion-content'));
  if (!matchMedia('(prefers-reduced-motion: reduce)').matches) content.keyframes(way);
  return createAnimation()
    .addElement(enteringEl)
    .beforeRemoveClass('ion-page-invisible')
    .duration(240)
    .easing('cubic-bezier(0.2, 0.8, 0.2, 1)')
    .addAnimation([page, content]);
};
