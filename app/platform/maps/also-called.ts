/** Names that people type behind a town, besides the country's own and the letters of a state. Without accents and capitals. */

export const countriesToo: Readonly<Record<string, string>> = {
  AE: 'uae',
  GB: 'uk great britain england scotland wales',
  IE: 'republic of ireland eire',
  NL: 'holland',
  US: 'usa america',
};

/**
 * By country first, because the same letters mean different states: WA is Western Australia under
 * AU and Washington under US, and NT differs between AU and CA. The town geocoder looks a town up
 * by its country and state code and adds the name found here to the words it can be searched by,
 * so "Bristol, Tennessee" finds the town whose state is TN. The keys must therefore be spelled
 * exactly as in the town lists. A country that is missing here adds nothing, and its towns are
 * still found by their other words.
 */
export const states: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  // prettier-ignore
  AU: {
    ACT: 'australian capital territory', NSW: 'new south wales', NT: 'northern territory', QLD: 'queensland',
    SA: 'south australia', TAS: 'tasmania', VIC: 'victoria', WA: 'western australia',
  },
  // prettier-ignore
  CA: {
    AB: 'alberta', BC: 'british columbia', MB: 'manitoba', NB: 'new brunswick', NL: 'newfoundland and labrador',
    NS: 'nova scotia', NT: 'northwest territories', NU: 'nunavut', ON: 'ontario', PE: 'prince edward island', QC: 'quebec',
    SK: 'saskatchewan', YT: 'yukon',
  },
  // prettier-ignore
  US: {
    AK: 'alaska', AL: 'alabama', AR: 'arkansas', AZ: 'arizona', CA: 'california', CO: 'colorado', CT: 'connecticut',
    DC: 'district of columbia', DE: 'delaware', FL: 'florida', GA: 'georgia', HI: 'hawaii', IA: 'iowa', ID: 'idaho',
    IL: 'illinois', IN: 'indiana', KS: 'kansas', KY: 'kentucky', LA: 'louisiana', MA: 'massachusetts', MD: 'maryland',
    ME: 'maine', MI: 'michigan', MN: 'minnesota', MO: 'missouri', MS: 'mississippi', MT: 'montana', NC: 'north carolina',
    ND: 'north dakota', NE: 'nebraska', NH: 'new hampshire', NJ: 'new jersey', NM: 'new mexico', NV: 'nevada', NY: 'new york',
    OH: 'ohio', OK: 'oklahoma', OR: 'oregon', PA: 'pennsylvania', RI: 'rhode island', SC: 'south carolina', SD: 'south dakota',
    TN: 'tennessee', TX: 'texas', UT: 'utah', VA: 'virginia', VT: 'vermont', WA: 'washington', WI: 'wisconsin',
    WV: 'west virginia', WY: 'wyoming',
  },
};
