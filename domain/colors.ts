/**
 * Colours in all the ways in which CSS writes them: reading, comparing and changing them. The first screen waits for this, so it is a
 * quarter as large as the library that page scripts have.
 */

/** Red, green and blue, each from 0 to 255. */
export type Rgb = [number, number, number];

/**
 * Each entry splits at its "#", so `red` leads to `ff0000` without the sign. `transparent` is
 * plain black, since opacity isn't kept.
 */
const names = new Map(
  (
    'aliceblue#f0f8ff antiquewhite#faebd7 aqua#00ffff aquamarine#7fffd4 azure#f0ffff beige#f5f5dc bisque#ffe4c4 black#000000 ' +
    'blanchedalmond#ffebcd blue#0000ff blueviolet#8a2be2 brown#a52a2a burlywood#deb887 cadetblue#5f9ea0 chartreuse#7fff00 ' +
    'chocolate#d2691e coral#ff7f50 cornflowerblue#6495ed cornsilk#fff8dc crimson#dc143c cyan#00ffff darkblue#00008b darkcyan#008b8b ' +
    'darkgoldenrod#b8860b darkgray#a9a9a9 darkgreen#006400 darkgrey#a9a9a9 darkkhaki#bdb76b darkmagenta#8b008b ' +
    'darkolivegreen#556b2f darkorange#ff8c00 darkorchid#9932cc darkred#8b0000 darksalmon#e9967a darkseagreen#8fbc8f ' +
    'darkslateblue#483d8b darkslategray#2f4f4f darkslategrey#2f4f4f darkturquoise#00ced1 darkviolet#9400d3 deeppink#ff1493 ' +
    'deepskyblue#00bfff dimgray#696969 dimgrey#696969 dodgerblue#1e90ff firebrick#b22222 floralwhite#fffaf0 forestgreen#228b22 ' +
    'fuchsia#ff00ff gainsboro#dcdcdc ghostwhite#f8f8ff gold#ffd700 goldenrod#daa520 gray#808080 green#008000 greenyellow#adff2f ' +
    'grey#808080 honeydew#f0fff0 hotpink#ff69b4 indianred#cd5c5c indigo#4b0082 ivory#fffff0 khaki#f0e68c lavender#e6e6fa ' +
    'lavenderblush#fff0f5 lawngreen#7cfc00 lemonchiffon#fffacd lightblue#add8e6 lightcoral#f08080 lightcyan#e0ffff ' +
    'lightgoldenrodyellow#fafad2 lightgray#d3d3d3 lightgreen#90ee90 lightgrey#d3d3d3 lightpink#ffb6c1 lightsalmon#ffa07a ' +
    'lightseagreen#20b2aa lightskyblue#87cefa lightslategray#778899 lightslategrey#778899 lightsteelblue#b0c4de lightyellow#ffffe0 ' +
    'lime#00ff00 limegreen#32cd32 linen#faf0e6 magenta#ff00ff maroon#800000 mediumaquamarine#66cdaa mediumblue#0000cd ' +
    'mediumorchid#ba55d3 mediumpurple#9370db mediumseagreen#3cb371 mediumslateblue#7b68ee mediumspringgreen#00fa9a ' +
    'mediumturquoise#48d1cc mediumvioletred#c71585 midnightblue#191970 mintcream#f5fffa mistyrose#ffe4e1 moccasin#ffe4b5 ' +
    'navajowhite#ffdead navy#000080 oldlace#fdf5e6 olive#808000 olivedrab#6b8e23 orange#ffa500 orangered#ff4500 orchid#da70d6 ' +
    'palegoldenrod#eee8aa palegreen#98fb98 paleturquoise#afeeee palevioletred#db7093 papayawhip#ffefd5 peachpuff#ffdab9 peru#cd853f ' +
    'pink#ffc0cb plum#dda0dd powderblue#b0e0e6 purple#800080 rebeccapurple#663399 red#ff0000 rosybrown#bc8f8f royalblue#4169e1 ' +
    'saddlebrown#8b4513 salmon#fa8072 sandybrown#f4a460 seagreen#2e8b57 seashell#fff5ee sienna#a0522d silver#c0c0c0 skyblue#87ceeb ' +
    'slateblue#6a5acd slategray#708090 slategrey#708090 snow#fffafa springgreen#00ff7f steelblue#4682b4 tan#d2b48c teal#008080 ' +
    'thistle#d8bfd8 tomato#ff6347 transparent#000000 turquoise#40e0d0 violet#ee82ee wheat#f5deb3 white#ffffff whitesmoke#f5f5f5 ' +
    'yellow#ffff00 yellowgreen#9acd32'
  )
    .split(' ')
    .map((name) => name.split('#') as [string, string]),
);

/**
 * Two groups, the figure and its unit, so three numbers in `written` give six captures after the
 * kind.
 */
const number = '([+-]?(?:\\d*\\.)?\\d+)(%|deg|grad|rad|turn)?';
const between = '[\\s,]+';
/**
 * Matched but not captured: `rgb(10 20 30 / 50%)` is accepted and reads the same as without its
 * last part.
 */
const opacity = '(?:[\\s,/]+(?:[\\d.]+%?|none))?';
const written = new RegExp(`(rgb|hsl|oklch)a?[\\s(]+${number}${between}${number}${between}${number}${opacity}\\s*(?:\\)|$)`);

/**
 * Without a unit, and with `deg`, the factor is 1; 0.6turn becomes 216.
 */
const degrees = (value: number, unit?: string) => value * ({ grad: 0.9, rad: 180 / Math.PI, turn: 360 }[unit!] ?? 1);
/**
 * A bare number up to 1 is a fraction, a larger one a percentage: 0.3, 30 and 30% all give 0.3,
 * but 1% gives 0.01 and 1 stays 1.
 */
const share = (value: number, unit?: string) => (unit || value > 1 ? Math.min(1, value / 100) : value);

/** Null for what is no colour. */
export function colorIn(text: string): Rgb | null {
  const word = String(text).trim().toLowerCase();
  const hex = /^#?([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/.exec(names.get(word) ?? word)?.[1];
  if (hex) {
    // `abc` becomes `aabbcc`. Four digits become eight, of which the last two, the opacity, aren't
    // read below.
    const digits = hex.length < 6 ? hex.replace(/./g, '$&$&') : hex;
    return [0, 2, 4].map((at) => parseInt(digits.slice(at, at + 2), 16)) as Rgb;
  }
  const [, kind, ...parts] = written.exec(word) ?? [];
  if (!kind) return null;
  // Figures stand at the even places, their units at the odd ones, undefined where none is
  // written.
  const [x, y, z] = [Number(parts[0]), Number(parts[2]), Number(parts[4])];
  if (kind === 'hsl') return ofHsl(degrees(x, parts[1]), share(y, parts[3]), share(z, parts[5]));
  // 62% is a lightness of 0.62; for chroma, 100% is 0.4, hence 0.004 for one percent.
  if (kind === 'oklch') return ofOklch(parts[1] ? x / 100 : x, parts[3] ? y * 0.004 : y, degrees(z, parts[5]));
  // `rgba(300, 50%, 7.5, 0.4)` gives 255, about 127.5 and 7.5: kept in range but not rounded,
  // which is left to `hexOf` and `partsOf`.
  return [x, y, z].map((value, i) => Math.min(255, Math.max(0, parts[2 * i + 1] ? value * 2.55 : value))) as Rgb;
}

/**
 * Each channel follows the same curve round a circle of twelve parts, from its own start. For hue
 * 120, full saturation and lightness 0.5, the places are 4, 0 and 8, the curve gives 1, -1 and 1,
 * and the channels 0, 255 and 0: green.
 */
function ofHsl(hue: number, saturation: number, lightness: number): Rgb {
  const reach = saturation * Math.min(lightness, 1 - lightness);
  return [0, 8, 4].map((start) => {
    // The remainder keeps its sign in JavaScript, so a hue of -40 needs the added 12 to land at
    // 10.67 for red.
    const place = (((start + hue / 30) % 12) + 12) % 12;
    return 255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1)));
  }) as Rgb;
}

/**
 * Goes from hue and chroma to the two axes of Oklab, then through cubes to linear light. Without
 * chroma the three cubes are equal, and as each row of factors below adds up to about 1, the
 * result is grey.
 */
function ofOklch(lightness: number, chroma: number, hue: number): Rgb {
  const [a, b] = [chroma * Math.cos((hue * Math.PI) / 180), chroma * Math.sin((hue * Math.PI) / 180)];
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const medium = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3;
  const light = [
    4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short,
  ];
  // A screen can't show all of them
  const shown = (part: number) => (part <= 0.0031308 ? 12.92 * Math.max(0, part) : 1.055 * Math.min(1, part) ** (1 / 2.4) - 0.055);
  return light.map((part) => 255 * shown(part)) as Rgb;
}

/** Half a step goes up, also where calculating has made it a little less. */
const whole = (part: number) => Math.round(part + 1e-9);

/**
 * Expects parts from 0 to 255. The padding keeps two digits for small ones: 10 is `0a`.
 */
export const hexOf = (color: Rgb) => `#${color.map((part) => whole(part).toString(16).padStart(2, '0')).join('')}`;

/**
 * Shared, so its users map it into a new array and leave this one unchanged.
 */
const black: Rgb = [0, 0, 0];
/** In whole numbers; black for what is no colour. */
export const partsOf = (color: string): Rgb => (colorIn(color) ?? black).map(whole) as Rgb;

/**
 * Undoes the screen's curve before weighing. The weights add up to 1, so white has 1 and black 0.
 */
function luminance(color: string): number {
  const [r, g, b] = partsOf(color).map((part) => (part <= 10 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4)) as Rgb;
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

/** How well the one can be read on the other: from 1, not at all, to 21. */
export function readability(one: string, other: string): number {
  // Sorted, so the order of the two colours doesn't matter. White and black give 1.05 / 0.05 = 21.
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number];
  return (light + 0.05) / (dark + 0.05);
}

/** With so many percent of the other. */
export function mixed(color: string, other: string, percent: number): string {
  const parts = partsOf(other);
  // At 25 percent, a part of 0 on its way to 200 becomes 50.
  return hexOf(partsOf(color).map((part, i) => part + ((parts[i]! - part) * percent) / 100) as Rgb);
}

/** Multiplies the lightness. Black stays black. */
export function withLightness(color: string, factor: number): string {
  // `#ff0000` with factor 0.5: lightness goes from 0.5 to 0.25 and strength is 0.5, so red is 0.25
  // + 0.5 * 0.5 = 0.5 and the others are 0, which is `#800000`.
  const parts = (colorIn(color) ?? black).map((part) => part / 255);
  const lightness = (Math.min(...parts) + Math.max(...parts)) / 2;
  const changed = Math.min(1, lightness * factor);
  // The further from black and white, the more room there is for the colour
  const room = (light: number) => Math.min(light, 1 - light);
  // Scaling the distances from the lightness by this keeps the saturation. Black and white have no
  // room, and the 1 avoids dividing by zero: white at 0.5 becomes `#808080`.
  const strength = room(changed) / (room(lightness) || 1);
  return hexOf(parts.map((part) => 255 * (changed + (part - lightness) * strength)) as Rgb);
}
