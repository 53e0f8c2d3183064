import { type WritableSignal, signal } from '@angular/core';

const fields = new WeakMap<object, WritableSignal<boolean>>();

/** Whether somebody has gone from this field to another tab with half a date in it, which its form can't see there. */
export function leftHalf(field: object): WritableSignal<boolean> {
  const known = fields.get(field) ?? signal(false);
  fields.set(field, known);
  return known;
}

export const halfProblem = (label: string) => `${label} isn’t complete`;
