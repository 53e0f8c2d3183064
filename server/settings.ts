/** What a business can set from outside. Each has a value that works. */
export interface Settings {
  port: number;
  /** Where everything is kept; null keeps it in memory, for tests. */
  dataDir: string | null;
  /** The built app. */
  appDir: string;
  /** The address that the outside world uses, once there is one. Without it the business runs as a trial on this machine. */
  publicUrl: string | null;
  /** Pretend card payments also on a business that has a public address. */
  localCards: boolean;
  ownerEmail: string;
  ownerPassword: string | null;
  appName: string;
}

export function readSettings(env: NodeJS.ProcessEnv = process.env): Settings {
  return {
    port: Number(env['PORT'] || 4600),
    dataDir: env['DATA_DIR'] || 'data',
    appDir: env['APP_DIR'] || 'dist/app',
    publicUrl: env['PUBLIC_URL']?.replace(/\/+$/, '') || null,
    localCards: env['CARDS'] === 'local',
    ownerEmail: env['OWNER_EMAIL'] || 'owner@example.com',
    ownerPassword: env['OWNER_PASSWORD'] || null,
    appName: env['APP_NAME'] || 'Studio',
  };
}
