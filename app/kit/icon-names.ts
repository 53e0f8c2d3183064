interface IconNameList {
  /** Each is drawn filled, and with "-outline" and "-sharp" behind it in the other two styles. */
  regular: string[];
  logos: string[];
}

export const iconStyles = ['filled', 'outline', 'sharp', 'logo'] as const;
export type IconStyle = (typeof iconStyles)[number];

/** The names in the icon font's own catalogue, in the order of its files. */
export function iconNames(catalogue: { icons: readonly { name: string }[] }): IconNameList {
  const all = new Set(catalogue.icons.map(({ name }) => name));
  const names = [...all].sort((a, b) => (`${a}.svg` < `${b}.svg` ? -1 : 1));
  return {
    regular: names.filter((name) => all.has(`${name}-outline`) && all.has(`${name}-sharp`)),
    logos: names.filter((name) => name.startsWith('logo-')),
  };
}

/** Comes with the app, and is fetched when somebody chooses an icon. */
export const allIconNames = async () => iconNames(await (await fetch('assets/ionicons.json')).json());

export function namesOf(style: IconStyle, { regular, logos }: IconNameList): string[] {
  if (style === 'logo') return logos;
  return style === 'filled' ? regular : regular.map((name) => `${name}-${style}`);
}
