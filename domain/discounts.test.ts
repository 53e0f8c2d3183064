/*
 * Checks which discount codes apply, to whom and to what, how much they take off, and how a list
 * of them is changed. newDiscountCode fills in 20 percent and no limits, so a case names just the
 * fields that matter to it. Time, place and buyer are passed in as arguments, and no test changes
 * the shared ones. Where a code is expected back, assert.equal compares identity: it has to be the
 * very element of the list, not one that looks the same.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  type Buyer,
  type DiscountCode,
  type DiscountPlace,
  automaticDiscount,
  canBeTyped,
  changedDiscount,
  claimDiscount,
  discountOn,
  isForBuyer,
  isForThing,
  newDiscountCode,
  usedDiscountProblem,
  withDiscount,
} from './discounts.ts';

/**
 * The three moments lie a minute apart. A code that ends at `now` still counts at `now`; it has
 * expired at `later`, as one that ends at `past` has at `now`.
 */
const now = new Date('2030-01-07T09:00:00Z');
const past = new Date('2030-01-07T08:59:00Z');
const later = new Date('2030-01-07T09:01:00Z');
const booking: DiscountPlace = { kind: 'bookable', id: 'yoga' };
const mat: DiscountPlace = { kind: 'product', id: 'mat' };
const order: DiscountPlace = { kind: 'order' };
/**
 * She has bought before, so a code for first purchases refuses her. Tests that need a newcomer or
 * a stranger write their own buyer.
 */
const anna: Buyer = { uid: 'anna', groups: ['vip'], lastPurchase: past };

test('a code takes off what it says, and never more than the price', () => {
  const percent = (percentage: number | null) => newDiscountCode({ percentage });
  const fixed = (fixedDiscount: number | null) => newDiscountCode({ type: 'fixed', fixedDiscount });
  // The discount is rounded to cents: 12.5 percent of 9.99 is 1.24875 and becomes 1.25. Half a
  // cent goes up, also for 1.005, which a computer stores slightly too low. 150 percent of 25
  // would be 37.50 and stops at the price; an amount of null takes off nothing.
  const cases: [price: number, code: DiscountCode, discount: number][] = [
    [19.99, percent(10), 2],
    [10.05, percent(10), 1.01],
    [9.99, percent(12.5), 1.25],
    [25, percent(20), 5],
    [25, percent(150), 25],
    [25, percent(null), 0],
    [20, fixed(30), 20],
    [20, fixed(5), 5],
    [20, fixed(null), 0],
  ];
  for (const [price, code, discount] of cases) assert.equal(discountOn(price, code), discount, `${price} less ${JSON.stringify(code)}`);
});

test('a typed code applies, or the first reason why it does not is told', () => {
  // Some cases have two reasons to be refused, and expect the one that is asked first: first
  // purchase, then place, group, expiry and person. The mat with a code for bookings has no
  // problem, because for a product only onlyProduct is asked.
  const cases: [code: Partial<DiscountCode>, place: DiscountPlace, answer: string | null][] = [
    [{}, booking, null],
    [{}, order, null],
    [{}, mat, 'for a whole order'],
    [{ code: 'a' }, order, 'No code found'],
    [{ firstPurchase: true, restrictedUse: 'bookings' }, order, 'only for first purchases'],
    [{ restrictedUse: 'bookings' }, booking, null],
    [{ restrictedUse: 'bookings' }, order, 'only for bookings, not purchases'],
    [{ restrictedUse: 'purchases' }, order, null],
    [{ restrictedUse: 'purchases' }, booking, 'only for purchases, not bookings'],
    [{ onlyBookable: 'yoga' }, booking, null],
    [{ onlyBookable: 'boxing', expiryDate: past }, booking, 'not for this booking'],
    [{ onlyProduct: 'mat' }, order, 'for a single product'],
    [{ onlyProduct: 'mat', restrictedUse: 'bookings' }, mat, null],
    [{ onlyProduct: 'towel' }, mat, 'not for this product'],
    [{ onlyGroup: 'vip' }, order, null],
    [{ onlyGroup: 'all' }, order, null],
    [{ onlyGroup: 'team', expiryDate: past }, order, 'group that you are not in'],
    [{ expiryDate: now }, order, null],
    [{ expiryDate: past, onlyUid: 'ben' }, order, 'has expired'],
    [{ onlyUid: 'anna' }, order, null],
    [{ onlyUid: 'ben' }, order, 'for somebody else'],
  ];
  for (const [own, place, answer] of cases) {
    // The case's own fields win, so { code: 'a' } replaces the "A" that is typed below, and
    // nothing is found: capitals count.
    const code = newDiscountCode({ code: 'A', ...own });
    const { message, code: claimed } = claimDiscount([code], 'A', place, anna, now);
    // If a code applies by mistake there is no message; the empty text then fails the match, and
    // the failure names the case.
    if (answer) assert.match(message ?? '', new RegExp(answer), JSON.stringify(own));
    else assert.equal(claimed, code, JSON.stringify(own));
  }
  const first = newDiscountCode({ code: 'A', firstPurchase: true });
  assert.equal(claimDiscount([first], 'A', order, { uid: 'new', groups: [] }, now).code, first);
  const twins = [newDiscountCode({ code: 'A', name: 'older' }), newDiscountCode({ code: 'A' })];
  assert.equal(claimDiscount(twins, 'A', order, anna, now).code, twins[0]);
  const spaced = [newDiscountCode({ code: 'TEN ' }), newDiscountCode({ code: 'TEN' })];
  const found = (codes: DiscountCode[], typed: string) => claimDiscount(codes, typed, order, anna, now).code;
  assert.deepEqual([found(spaced.slice(0, 1), 'TEN'), found(spaced.slice(1), ' TEN ')], spaced, 'nobody sees a space');
  // Both match once spaces are trimmed, but the exact text is looked for in the whole list first,
  // so the later one wins.
  assert.equal(found(spaced, 'TEN'), spaced[1]);
  // Typing nothing claims nothing, even where a code has no text: otherwise null would equal null.
  for (const empty of ['', ' ', null]) assert.ok(claimDiscount([newDiscountCode({ code: empty })], empty, order, anna, now).message);
});

test('some codes apply by themselves, each to one thing of one person or group', () => {
  const automatic = (own: Partial<DiscountCode>) => newDiscountCode({ autoApply: true, ...own });
  const forVip = automatic({ onlyGroup: 'vip', onlyProduct: 'mat', expiryDate: now });
  // Each code before forVip misses one condition: it has expired, names no person or group, names
  // no product, is for ben, or isn't automatic. The last one would do as well, but comes after it.
  const codes = [
    { ...forVip, expiryDate: past },
    automatic({ onlyProduct: 'mat' }),
    automatic({ onlyUid: 'anna' }),
    automatic({ onlyUid: 'ben', onlyProduct: 'mat' }),
    newDiscountCode({ onlyUid: 'anna', onlyProduct: 'mat' }),
    forVip,
    automatic({ onlyUid: 'anna', onlyProduct: 'mat' }),
  ];
  assert.equal(automaticDiscount(codes, mat, anna, now), forVip);
  assert.equal(automaticDiscount(codes, booking, anna, now), null);
  assert.equal(automaticDiscount(codes, order, anna, now), null);

  const problem = (used: DiscountCode, buyer = anna, time = now) => usedDiscountProblem([forVip], used, mat, buyer, time);
  // A copy holds by its content: the same type and amount, and the same answer to whether it is
  // for members of a group alone.
  assert.equal(problem({ ...forVip }), null);
  // The amount differs, the buyer isn't in the group, or the code has expired. As forVip has no
  // text to type, no typed code can give a closer reason, and all three get the general message.
  const problems = [problem({ ...forVip, percentage: 100 }), problem(forVip, { uid: 'cid', groups: [] }), problem(forVip, anna, later)];
  for (const one of problems) assert.match(one!, /code has changed or ended\. Please take it out\.$/);
});

test('staff choose among the codes that are for a thing and its buyer', () => {
  const yoga = { kind: 'bookable', id: 'yoga' } as const;
  const towel = { kind: 'product', id: 'towel' } as const;
  // Expiry and first purchase don't count here. A code that names the thing's own kind is judged
  // by that alone; otherwise restrictedUse decides, which is why the last case, limited to
  // purchases, suits the towel although it names a bookable.
  const cases: [own: Partial<DiscountCode>, booking: boolean, towel: boolean][] = [
    [{ expiryDate: past, firstPurchase: true }, true, true],
    [{ restrictedUse: 'bookings' }, true, false],
    [{ restrictedUse: 'purchases' }, false, true],
    [{ onlyBookable: 'yoga' }, true, false],
    [{ onlyBookable: 'boxing' }, false, false],
    [{ onlyProduct: 'towel' }, false, true],
    [{ restrictedUse: 'purchases', onlyBookable: 'boxing' }, false, true],
  ];
  for (const [own, ...expected] of cases) {
    const found = [yoga, towel].map((thing) => isForThing(newDiscountCode(own), thing));
    assert.deepEqual(found, expected, JSON.stringify(own));
  }
  const may = (own: Partial<DiscountCode>) => isForBuyer(newDiscountCode(own), anna);
  // The group "all" lets her in although it isn't among her groups.
  const people = [{}, { onlyGroup: 'all' }, { onlyGroup: 'vip' }, { onlyUid: 'anna' }, { onlyGroup: 'team' }, { onlyUid: 'ben' }];
  assert.deepEqual(people.map(may), [true, true, true, true, false, false]);
});

test('of the codes that apply by themselves, one that takes off everything goes first', () => {
  const automatic = (own: Partial<DiscountCode>) => newDiscountCode({ autoApply: true, onlyBookable: 'yoga', ...own });
  const [student, member] = [automatic({ onlyUid: 'anna' }), automatic({ onlyGroup: 'vip', percentage: 100 })];
  // Its percentage of 100 has no effect, since the type is fixed: it takes off 5, not everything.
  const fixed = automatic({ type: 'fixed', fixedDiscount: 5, percentage: 100, onlyUid: 'anna' });
  assert.equal(automaticDiscount([student, fixed, member], booking, anna, now), member);
  // Without a code that takes off everything, the order of the list decides; the amounts aren't
  // compared.
  assert.equal(automaticDiscount([student, fixed], booking, anna, now), student);
  // As long as she could have everything for nothing, any of her automatic codes is accepted, so
  // the 20 percent in an open form still passes.
  assert.equal(usedDiscountProblem([student, member], student, booking, anna, now), null, 'a form that was open before');
  // Now only the first automatic code counts, and "percentage : 20" isn't "fixed : 5".
  assert.match(usedDiscountProblem([student, fixed], fixed, booking, anna, now)!, /has changed/);
});

test('a copy of a typed code holds as long as the code takes off the same, and applies', () => {
  const used = newDiscountCode({ code: 'A', percentage: 10 });
  // The changes go to the list, while `used` stays as it was. A fixed 10 isn't 10 percent, though
  // the number is the same, and after a change to "B" the copy's "A" finds no code.
  const cases: [now: Partial<DiscountCode>, problem: RegExp | null][] = [
    [{ name: 'Another name' }, null],
    [{ percentage: 5 }, /has changed/],
    [{ type: 'fixed', fixedDiscount: 10 }, /has changed/],
    [{ code: 'B' }, /has changed/],
    [{ onlyGroup: 'team' }, /group that you are not in.*Please take it out\.$/],
  ];
  for (const [changes, problem] of cases) {
    const found = usedDiscountProblem([{ ...used, ...changes }], used, order, anna, now);
    if (problem) assert.match(found ?? '', problem);
    else assert.equal(found, null);
  }
});

test('a code is changed wherever it is by then, and only as long as it is what it was', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((code) => newDiscountCode({ code }));
  assert.deepEqual(withDiscount([a!], null, b!), [a, b]);
  // The code has moved to second place, and `was` is a copy, so it is found by content and
  // replaced where it is now.
  assert.deepEqual(withDiscount([c!, a!, b!], { ...a! }, { ...a!, percentage: 5 }), [c, { ...a, percentage: 5 }, b]);
  assert.deepEqual(withDiscount([a!, b!], a!, null), [b]);
  // Somebody has changed the percentage since. Null, unlike an unchanged list, tells the caller
  // that nothing was removed.
  assert.equal(withDiscount([{ ...a!, percentage: 5 }], a!, null), null);
});

test('what somebody else made of a code is told from one that took its place', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((code) => newDiscountCode({ code })) as [DiscountCode, DiscountCode, DiscountCode];
  const changed = { ...b, percentage: 5 };
  assert.equal(changedDiscount([a, b, c], b, [a, changed, c]), changed);
  // Here c has moved into the place of b. Putting it there in the earlier list gives a, c, c,
  // which isn't the later list, so c doesn't pass for a new version of b.
  assert.equal(changedDiscount([a, b, c], b, [a, c]), null);
  assert.equal(changedDiscount([a, b], b, [a]), null);
  // The second place does hold the changed code, but the first one differs too, and with two
  // differences nothing is certain.
  assert.equal(changedDiscount([a, b], b, [c, changed]), null);
});

test('a code can be typed where members find a field for it', () => {
  const switches = [
    [false, false],
    [true, false],
    [false, true],
  ].map(([allowDiscountCheckout, allowDiscountBookings]) => ({ allowDiscountCheckout, allowDiscountBookings }) as never);
  // The expected answers follow the order of `switches`: no field at all, one at the checkout, one
  // for bookings. A code without a restriction needs just one of the two.
  const cases = [
    [null, [false, true, true]],
    ['purchases', [false, true, false]],
    ['bookings', [false, false, true]],
  ] as const;
  for (const [restrictedUse, expected] of cases)
    assert.deepEqual(
      switches.map((its) => canBeTyped({ restrictedUse }, its)),
      expected,
      `${restrictedUse}`,
    );
});
