/** Whether a request may carry the signed-in person's token: to the cloud functions, and to nobody else. */
export const carriesToken = (address: string, functions: readonly string[]) =>
  !address.includes('oauthCallback') && functions.some((base) => address === base || address.startsWith(`${base}/`));
