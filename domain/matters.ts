/** What only staff can mend or decide. It stands on their dashboard until it is settled. */

export const mattersPath = 'matters';

/** `matters/{id}`, written by the backend alone. */
export interface Matter {
  id: string;
  /** As "refund". */
  kind: string;
  /** What finds it again among its kind: a payment, or a path. */
  about: string;
  heading: string;
  line: string;
  since: Date;
  /** Where it can be mended. */
  route: string | null;
  /** What staff can say about it on the spot. */
  answers: readonly MatterAnswer[];
}

export interface MatterAnswer {
  id: string;
  /** On its button. */
  label: string;
  /** Asked before, for what can't be taken back. */
  sure?: string;
}
