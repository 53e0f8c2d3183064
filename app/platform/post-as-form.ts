/** Whoever doesn't answer by then is away. */
const patience = 30_000;

/** Posts to an outside address without credentials, and returns the response as text. */
export async function postAsForm(url: string, body: string): Promise<string> {
  try {
    const answer = await fetch(new URL(url), {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body,
      credentials: 'omit',
      signal: AbortSignal.timeout(patience),
    });
    const text = await answer.text();
    return [`${answer.status} ${answer.statusText}`.trim(), text.slice(0, 500)].filter(Boolean).join('\n');
  } catch {
    return 'No answer that the app can read. Look there whether the test has arrived: many addresses take it without letting an app read their answer.';
  }
}
