// Mongoose stores the documents of the model "Customer" in the collection "customers". These are its rules, of which the
// first that fits counts.

/** The collection of a model that names none. */
export const toCollectionName = (modelName: string): string => {
  const name = modelName.toLowerCase();
  if (uncountable.has(name)) return name;
  const [ending, plural] = rules.find(([pattern]) => pattern.test(name)) ?? [/$/, 's'];
  return name.replace(ending, plural);
};

const uncountable: ReadonlySet<string> = new Set(
  `advice energy excretion digestion cooperation health justice labour machinery equipment information pollution sewage
  paper money species series rain rice fish sheep moose deer news expertise status media`.split(/\s+/),
);

const rules: readonly (readonly [ending: RegExp, plural: string])[] = [
  [/human$/, 'humans'],
  [/(m|wom)an$/, '$1en'],
  [/(pe)rson$/, '$1ople'],
  [/(child)$/, '$1ren'],
  [/^(ox)$/, '$1en'],
  [/(ax|test)is$/, '$1es'],
  [/(octop|cact|foc|fung|nucle)us$/, '$1i'],
  [/(alias|status|virus)$/, '$1es'],
  [/(bu)s$/, '$1ses'],
  [/(buffal|tomat|potat)o$/, '$1oes'],
  [/([ti])um$/, '$1a'],
  [/sis$/, 'ses'],
  [/(?:([^f])fe|([lr])f)$/, '$1$2ves'],
  [/([^aeiouy]|qu)y$/, '$1ies'],
  [/(x|ch|ss|sh)$/, '$1es'],
  [/ex$/, 'ices'],
  [/([m|l])ouse$/, '$1ice'],
  [/(quiz)$/, '$1zes'],
  [/^goose$/, 'geese'],
  [/s$/, 's'],
  [/([^a-z])$/, '$1'],
];
