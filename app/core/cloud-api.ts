import { Injectable, inject } from '@angular/core';
import { type Observable, defer } from 'rxjs';
import type { Data } from '#domain/documents';
import { isMap } from '#domain/encoding';
import { environment } from '../environment';
import { ACCOUNTS } from '../platform/hosts';
import { carriesToken } from './token-rule';

/** How a call failed, as callers read it. */
export interface ApiError {
  status: number;
  /** Written for the person who reads it. */
  message: string;
  /** The answer's body; for an answer that isn't JSON, its raw text in `text`. */
  error: Data;
}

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
    return defer(() => this.send<T>(method, `${environment.functionsURL}/${path}`, body));
  }

  private async send<T>(method: string, address: string, body?: Data): Promise<T> {
    const response = await this.fetch(method, address, body).catch(() => null);
    if (!response) throw failed(0, 'No connection. Please check it and try again.', {});
    const { ok, status, text } = response;
    const answer = read(text);
    if (!ok) {
      const error = isMap(answer) ? answer : { text };
      throw failed(status, error['message'] || `The server answered with ${status}.`, error);
    }
    if (answer === undefined) throw failed(status, 'The answer is no JSON.', { text });
    return answer as T;
  }

  /** Sends the person's token to the cloud functions, and to nobody else. */
  private async fetch(method: string, address: string, body?: Data) {
    const token = carriesToken(address, [environment.functionsURL]) ? await this.accounts.token() : null;
    const headers = { ...(body && { 'Content-Type': 'application/json' }), ...(token && { Authorization: `Bearer ${token}` }) };
    const response = await fetch(address, { method, headers, body: body && JSON.stringify(body) });
    return { ok: response.ok, status: response.status, text: await response.text() };
  }
}

const failed = (status: number, message: string, error: Data): ApiError => ({ status, message, error });

/** Undefined for what is no JSON. */
function read(text: string): unknown {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    return undefined;
  }
}
