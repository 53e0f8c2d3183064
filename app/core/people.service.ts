import { Injectable, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { PaymentService } from './payment.service';
import { peopleById } from './people-by-id';

/** Who is behind an id: `computed(() => people.byId(room().participants))`. */
@Injectable({ providedIn: 'root' })
export class PeopleService {
  private readonly payments = inject(PaymentService);

  readonly byId = peopleById((uids) => firstValueFrom(this.payments.exchangeUidsForUsers(uids)));
}
