import { HttpClient, HttpErrorResponse, HttpInterceptorFn } from '@angular/common/http';
import { Injectable, inject } from '@angular/core';
import { Observable, catchError, from, switchMap, throwError } from 'rxjs';
import type { Data } from '#domain/documents';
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
    return this.http.get<T>(`${environment.functionsURL}/${path}`).pipe(catchError(readFailure));
  }

  post<T = Data>(path: string, body: Data = {}): Observable<T> {
    return this.http.post<T>(`${environment.functionsURL}/${path}`, body).pipe(catchError(readFailure));
  }

  put<T = Data>(path: string, body: Data): Observable<T> {
    return this.http.put<T>(`${environment.functionsURL}/${path}`, body).pipe(catchError(readFailure));
  }
}

function readFailure({ status, message, error }: HttpErrorResponse): Observable<never> {
  return throwError((): ApiError => ({
    status,
    message: error?.message ?? (status ? message : 'No connection. Please check it and try again.'),
    error: error && typeof error === 'object' ? error : { text: String(error ?? '') },
  }));
}

/** Sends the person's token to the cloud functions, and to nobody else. */
export const tokenInterceptor: HttpInterceptorFn = (request, next) => {
  if (!carriesToken(request.url, [environment.functionsURL])) return next(request);
  return from(inject(ACCOUNTS).token()).pipe(
    switchMap((token) => next(token ? request.clone({ setHeaders: { Authorization: `Bearer ${token}` } }) : request)),
  );
};
