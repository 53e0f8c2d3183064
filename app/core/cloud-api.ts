/*
 * Turns calls into deferred requests: the public methods go through `ask`, and `send` gets the
 * token, builds the headers and hands over to `callFunction`. A failed token or call reaches the
 * subscriber as an `ApiError`.
 */
import { Injectable, inject } from '@angular/core';
import { type Observable, defer } from 'rxjs';
import type { Data } from '#domain/documents';
import { environment } from '../environment';
import { ACCOUNTS } from '../platform/hosts';
import { callFunction, notConnected } from './cloud-call';
import { carriesToken } from './token-rule';

export type { ApiError } from './cloud-call';

/** The business's cloud functions. Nothing is sent until the answer is subscribed to. */
@Injectable({ providedIn: 'root' })
export class CloudApi {
  private readonly accounts = inject(ACCOUNTS);

  get<T = Data>(path: string): Observable<T> {
    return this.ask('GET', path);
  }

  post<T = Data>(path: string, body: Data = {}): Observable<T> {
    return this.ask('POST', path, body);
  }

  put<T = Data>(path: string, body: Data): Observable<T> {
    return this.ask('PUT', path, body);
  }

  private ask<T>(method: string, path: string, body?: Data): Observable<T> {
    // `defer` runs `send` anew for each subscription, so subscribing twice sends twice.
    return defer(() => this.send<T>(method, path, body));
  }

  /** Sends the person's token to the cloud functions, and to nobody else. */
  private async send<T>(method: string, path: string, body?: Data): Promise<T> {
    const base = environment.functionsURL;
    // A token that can't be had rejects with status 0, before the function is called.
    const token = carriesToken(`${base}/${path}`, [base]) ? await this.accounts.token().catch(() => Promise.reject(notConnected())) : null;
    // Spreading undefined or null adds nothing: a GET has no content type, and without a token
    // there is no `Authorization`.
    const headers = { ...(body && { 'Content-Type': 'application/json' }), ...(token && { Authorization: `Bearer ${token}` }) };
    return callFunction(base, path, { method, headers, body: body && JSON.stringify(body) });
  }
}
