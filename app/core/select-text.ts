/** Selects what a field holds when somebody enters it: a 2 takes the place of the 1, and does not make it 12. */
export const selectText = ({ target }: Event) => (target as HTMLInputElement).select();
