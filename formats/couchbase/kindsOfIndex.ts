import type { Entity } from '../../model/entity.ts';
import { textOf } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { splitTokens, toName } from './splitTokens.ts';

/** A bucket has documents of several kinds, with a field that tells the kind. */
export interface DocumentKind {
  /** The values of that field for this kind. */
  readonly values: readonly string[];
  /** The field, if it is known. */
  readonly kindField?: string | undefined;
}

export const toDocumentKind = (entity: Entity): DocumentKind => {
  const kindField = entity.properties?.find((field) => field.documentKind === true);
  return {
    values: [getNameInDatabase(entity), textOf(kindField?.sample) ?? ''],
    kindField: kindField && getNameInDatabase(kindField),
  };
};

/** The kinds of documents in an index, by its condition, such as `type = "hotel"`. Without one, it contains all. */
export const selectKinds = <Kind extends DocumentKind>(condition: unknown, kinds: readonly Kind[]): readonly Kind[] => {
  const compared = findComparedValues(textOf(condition) ?? '');
  if (compared.length === 0) return kinds;

  const fields = new Set(kinds.flatMap(({ kindField }) => kindField ?? []));
  const telling = compared.filter(({ name }) => fields.size === 0 || fields.has(name));
  if (telling.length === 0) return kinds;

  const values = new Set(telling.flatMap((each) => each.values));
  const meant = kinds.filter((kind) => kind.values.some((value) => values.has(value)));
  return meant.length > 0 || fields.size > 0 ? meant : kinds;
};

/** `type = "hotel"`, `type IN ["hotel", "landmark"]`. */
const findComparedValues = (condition: string) => {
  const tokens = splitTokens(condition).filter((token) => !/^(?:\s|--|\/\*)/.test(token));

  return tokens.flatMap((token, at) => {
    const [sign = '', start] = tokens.slice(at + 1, at + 3);
    if (!/^[`\p{L}_$]/u.test(token) || /^not$/i.test(token)) return [];

    const isList = /^in$/i.test(sign) && start === '[';
    const last = isList ? tokens.indexOf(']', at) : at + (start === '=' ? 4 : 3);
    const values = isList || sign === '=' ? tokens.slice(at + 2, last).filter((each) => /^["']/.test(each)) : [];
    return values.length > 0 ? [{ name: toName(token), values: values.map((each) => each.slice(1, -1)) }] : [];
  });
};
