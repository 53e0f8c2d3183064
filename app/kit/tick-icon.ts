/** Shows whether something is chosen: a box where several can be, a circle where only one can. */
export const tickIcon = (on: boolean, several: boolean): string =>
  several ? (on ? 'checkbox' : 'square-outline') : on ? 'checkmark-circle' : 'ellipse-outline';
