/*
 * Gives the app one shared cache of people, filled through the payment service.
 */
import { Injectable, computed, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { everyMinute } from './clock';
import { PaymentService } from './payment.service';
import { peopleById } from './people-by-id';

/** Who is behind an id: `computed(() => people.byId(room().participants))`. */
@Injectable({ providedIn: 'root' })
export class PeopleService {
  private readonly payments = inject(PaymentService);

  /**
   * Changes only when a half hour is over: minute 59 gives 1, minute 60 gives 2. Names are looked
   * up again no sooner.
   */
  private readonly halfHour = computed(() => Math.floor(everyMinute().getTime() / (30 * 60_000)));

  readonly byId = peopleById((uids) => firstValueFrom(this.payments.exchangeUidsForUsers(uids)), this.halfHour);
}
