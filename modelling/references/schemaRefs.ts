/**
 * Reads the parts of a reference one by one, with a state that says whether a name, a keyword or
 * an array place comes next. The state decides before the spelling does, so a field called "items"
 * stays a name after "properties".
 */
const objectKeywords: ReadonlySet<string> = new Set(['properties', 'patternProperties']);
const arrayKeywords: ReadonlySet<string> = new Set(['items', 'prefixItems']);
const choiceKeywords: ReadonlySet<string> = new Set(['oneOf', 'anyOf', 'allOf', 'not']);
const isKeyword = (part: string): boolean =>
  objectKeywords.has(part) || arrayKeywords.has(part) || choiceKeywords.has(part);

/** The names and places that a `$ref` of a JSON Schema leads over: "#/definitions/A/properties/b" gives A, b. */
export const getNamePathByJsonSchemaRefPath = ($ref: string): readonly (string | number)[] => {
  const parts = $ref.split('/').slice(2);
  const names: (string | number)[] = [];
  const [first, second] = parts;
  // Without a keyword in second place, the first part is a group: "#/definitions/shared/Address"
  // gives shared, Address.
  if (first !== undefined && !isKeyword(second ?? '')) names.push(...parts.splice(0, 1));

  let expected: 'name' | 'keyword' | 'index' = 'name';
  for (const part of parts) {
    const index = Number(part);
    // Number('') is 0, so an empty part would otherwise pass as the first place.
    if (expected === 'index' && Number.isInteger(index) && part !== '') {
      names.push(index);
      expected = 'keyword';
      continue;
    }
    // An array without a place means its first item.
    if (expected === 'index') {
      names.push(0);
      expected = 'keyword';
    }
    if (expected === 'name') {
      names.push(part);
      expected = 'keyword';
    } else if (arrayKeywords.has(part)) {
      expected = 'index';
    } else if (choiceKeywords.has(part)) {
      // Unlike "items", a choice stays in the result: "oneOf/1" gives oneOf, 1, and
      // "not/properties/b" goes on with not, 0, b.
      names.push(part);
      expected = 'index';
    } else {
      if (!objectKeywords.has(part)) names.push(part);
      expected = 'name';
    }
  }
  return names;
};
