/** What people, scripts and other programs put where something else belongs. */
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

/** Every member of a value, but for a model's table of names, which nobody reads. */
export const listPlaces = (value: unknown, path: readonly string[] = []): (readonly string[])[] =>
  Object.entries(typeof value === 'object' && value !== null ? value : {})
    .filter(([key]) => key !== 'idToNameHashTable')
    .flatMap(([key, member]) => [[...path, key], ...listPlaces(member, [...path, key])]);

/** The text of the value with another one at the end of the path. */
export const damage = (text: string, path: readonly string[], value: unknown): string => {
  const file = JSON.parse(text);
  path.slice(0, -1).reduce((holder, key) => holder[key], file)[path.at(-1)!] = value;
  return JSON.stringify(file);
};
