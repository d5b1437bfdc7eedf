/** The versions that a model can be for. */
export const mongoDbVersions = [
  'v2.6',
  'v3.0',
  'v3.2',
  'v3.4',
  'v3.6',
  'v4.0',
  'v4.2',
  'v4.4',
  'v5.0',
  'v5.2',
  'v6.0',
  'v7.x',
  'v8.x',
];

export const firstWithWildcardIndexes = 4.2;
export const firstWithHashedAmongOthers = 4.4;
export const firstWithTimeSeries = 5;

/** "v7.x" is 7. No version that matters here has a second part of two digits. */
export const toVersionNumber = (dbVersion = ''): number => Number(/\d+(?:\.\d)?/.exec(dbVersion)?.[0] ?? 3.4);

export const listVersionsBefore = (first: number): readonly string[] =>
  mongoDbVersions.filter((version) => toVersionNumber(version) < first);
