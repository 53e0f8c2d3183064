import { Injectable, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { templateLanguage } from '#domain/templates';
import { currentAddress } from '../core/address';
import { AuthService } from '../core/auth.service';
import { clean } from '../core/clean.pipe';

/** Fills the gaps that staff leave in texts, markup, scripts and addresses. Never pass it what anybody else wrote. */
@Injectable({ providedIn: 'root' })
export class Templates {
  private readonly router = inject(Router);
  private readonly auth = inject(AuthService);
  private readonly address = currentAddress();

  /** The parameters of the address of the page on screen. */
  readonly parameters = computed(() => {
    const { queryParamMap } = this.router.parseUrl(this.address());
    return Object.fromEntries(queryParamMap.keys.map((key) => [key, queryParamMap.get(key) ?? '']));
  });

  readonly render = templateLanguage({
    parameters: this.parameters,
    user: this.auth.userObject,
    clean,
  });
}
