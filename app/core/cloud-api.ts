import { HttpClient, HttpErrorResponse, HttpInterceptorFn } from '@angular/common/http';
import { Injectable, inject } from '@angular/core';
import { Observable, catchError, from, map, switchMap, throwError } from 'rxjs';
import type { Data } from '#domain/documents';
import { isMap } from '#domain/values';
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
  private readonly http = inject(HttpClient);

  get<T = Data>(path: string): Observable<T> {
    return this.ask('GET', path);
  }

  post<T = Data>(path: string, body: Data = {}): Observable<T> {
    return this.ask('POST', path, body);
  }

  put<T = Data>(path: string, body: Data): Observable<T> {
    return this.ask('PUT', path, body);
  }

  /** Reads the answer itself, since of one that isn't JSON callers want the text. */
  private ask<T>(method: string, path: string, body?: Data): Observable<T> {
    return this.http.request(method, `${environment.functionsURL}/${path}`, { body, responseType: 'text' }).pipe(
      map((text) => {
        const answer = read(text);
        if (answer === undefined) throw { status: 200, message: 'The answer is no JSON.', error: text };
        return answer as T;
      }),
      catchError((failure: HttpErrorResponse) => throwError(() => failureOf(failure))),
    );
  }
}

/** Undefined for what is no JSON. */
function read(text: string): unknown {
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    return undefined;
  }
}

function failureOf({ status, message, error }: Pick<HttpErrorResponse, 'status' | 'message' | 'error'>): ApiError {
  if (!status) return { status, message: 'No connection. Please check it and try again.', error: {} };
  const text = String(error ?? '');
  const body = read(text);
  return { status, message: (isMap(body) && body['message']) || message, error: isMap(body) ? body : { text } };
}

/** Sends the person's token to the cloud functions, and to nobody else. */
export const tokenInterceptor: HttpInterceptorFn = (request, next) => {
  if (!carriesToken(request.url, [environment.functionsURL])) return next(request);
  return from(inject(ACCOUNTS).token()).pipe(
    switchMap((token) => next(token ? request.clone({ setHeaders: { Authorization: `Bearer ${token}` } }) : request)),
  );
};
