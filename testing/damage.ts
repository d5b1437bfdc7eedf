/** Wrong values, as people, scripts and other programs may write them into files. */
export const wrongValues = [
  undefined,
  null,
  true,
  2024,
  -1,
  1e300,
  '',
  'text',
  [],
  {},
  [null],
  [7],
  [[]],
  [{}],
  { a: 1 },
];

/** Lists the paths of all values, except for a model's table of names, which the application doesn't read. */
export const listPlaces = (value: unknown, path: readonly string[] = []): (readonly string[])[] =>
  Object.entries(typeof value === 'object' && value !== null ? value : {})
    .filter(([key]) => key !== 'idToNameHashTable')
    .flatMap(([key, member]) => [[...path, key], ...listPlaces(member, [...path, key])]);

/** Returns the text of the value after the member at the path was replaced. */
export const damage = (text: string, path: readonly string[], value: unknown): string => {
  const file = JSON.parse(text);
  path.slice(0, -1).reduce((holder, key) => holder[key], file)[path.at(-1)!] = value;
  return JSON.stringify(file);
};
