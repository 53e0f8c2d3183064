/** The zones of this device and of the business. The start of the app needs no more of zones. */

export const deviceZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone;

let home: () => string | null | undefined = () => null;

/** Has all times written as people in this zone do, whatever clocks they are read from. The app says so once, for all its pages. */
export const writeTimesAsIn = (zone: typeof home) => void (home = zone);

/** Where people write times as they are to be written here. */
export const homeZone = (zone = deviceZone()) => home() ?? zone;
