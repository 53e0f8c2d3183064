import type { Clock } from '../business.ts';
import { type Limit, Limits, tooMany } from '../rate-limit.ts';

const perAccount = { most: 10, minutes: 15 };
/** Stops whoever tries one password on everybody. */
const perAddress = { most: 100, minutes: 15 };
const allToAccount = { most: 200, minutes: 60 };
/** So long after a new password, in milliseconds, other guesses from the same address don't keep its owner out. */
const newPasswordHelps = 60 * 60_000;

/** A device on which somebody has signed in before: to this account, or else to any other. */
export interface KnownDevice {
  id: string;
  isOwn: boolean;
}

/** How often passwords may be guessed, without keeping out those who know theirs. */
export class SignInLimits {
  private readonly clock: Clock;
  private readonly tries: Limits;
  /** When the owner of each email address has set a new password by mail. */
  private readonly newPasswords = new Map<string, number>();

  constructor(clock: Clock) {
    this.clock = clock;
    this.tries = new Limits(clock);
  }

  /** Counts a guess. Gives what takes it back, for the right password. */
  take(email: string, from: string, device: KnownDevice | null): () => void {
    const counts = this.waysIn(email, from, device).find((way) => this.tries.takeAll(way));
    if (!counts) throw tooMany();
    return () => {
      for (const [key] of counts) this.tries.giveBack(key);
    };
  }

  hasNewPassword(email: string) {
    this.tries.forgive('sign in ', ` ${email}`);
    for (const [other, time] of this.newPasswords) if (!this.isNew(time)) this.newPasswords.delete(other);
    this.newPasswords.set(email, this.clock.now().getTime());
  }

  private isNew = (time: number | undefined) => time !== undefined && time > this.clock.now().getTime() - newPasswordHelps;

  /** What a guess can count for: the first of these that isn't used up. */
  private waysIn(email: string, from: string, device: KnownDevice | null): [string, Limit][][] {
    // By itself, so that nobody's guesses lock out the owner
    if (device?.isOwn) return [[[`sign in ${device.id} ${email}`, perAccount]]];
    const toAccount: [string, Limit] = [`sign in to ${email}`, allToAccount];
    const here: [string, Limit][] = [[`sign in ${from} ${email}`, perAccount], toAccount];
    const asNewcomer = this.isNew(this.newPasswords.get(email)) ? here : [[`sign in ${from}`, perAddress] as [string, Limit], ...here];
    if (!device) return [asNewcomer];
    // Any free account makes a known device, so all of these on an address have a limit together, too
    return [[[`sign in ${device.id}`, perAccount], [`sign in by devices ${from}`, perAddress], toAccount], asNewcomer];
  }
}
