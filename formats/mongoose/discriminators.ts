import type { Field, TreeItem } from '../../model/field.ts';
import { getProperty, textOf } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { type FieldDraft, noneOfOthers } from '../drafts/draft.ts';
import { isNoneOfOthers } from '../jsonSchema/noneOfOthers.ts';

/** Documents that have more fields than others of the same collection. */
export interface DocumentKind {
  readonly name: string;
  /** What they have in the field that tells the kinds apart. */
  readonly value: string;
  readonly fields: readonly FieldDraft[];
}

/** Adds a choice between the kinds of documents, of which each has its fields. A plain document is of none of them. */
export const withKinds = (
  fields: readonly FieldDraft[],
  { key, kinds }: { readonly key: string; readonly kinds: readonly DocumentKind[] },
): readonly FieldDraft[] => {
  const shared = new Map(fields.map((field) => [field.name, field]));
  const redefined = new Set<string | undefined>();
  const children = kinds.map(({ name, value, fields: all }): FieldDraft => {
    const own = all.filter((field) => {
      const base = shared.get(field.name);
      const isNew = !base || toText(base) !== toText(field);
      if (base && isNew && !(base.kind === 'document' && field.kind === 'document')) redefined.add(field.name);
      return isNew && field.name !== '_id' && field.name !== key;
    });
    const tag: FieldDraft = { kind: 'string', name: key, values: { required: true, enum: [value] } };
    return { kind: 'document', values: { displayName: name }, children: [tag, ...own] };
  });

  const choice = { kind: 'choice', choice: 'oneOf', children: [...children, noneOfOthers] } as const;
  return [
    ...fields.map((field) => (redefined.has(field.name) ? loosen(field) : field)),
    { ...choice, ...describePlain(shared.get(key), children) },
  ];
};

/** If the schema has the field itself, it may say anything in a plain document, unless only the kinds are allowed. */
const describePlain = (key: FieldDraft | undefined, children: readonly FieldDraft[]): Partial<FieldDraft> => {
  const { required, enum: allowed } = key?.values ?? {};
  const values = children.map((kind) => kind.children?.[0]?.values?.['enum']).flat();
  if (required && Array.isArray(allowed) && allowed.every((value) => values.includes(value))) return { children };
  return key ? { choice: 'anyOf', children: [...children, plainDocument] } : {};
};

const plainDocument: FieldDraft = { kind: 'document', values: { displayName: 'any other' } };

/** Each kind says for itself what a field holds that it doesn't take over. */
const loosen = ({ id, name, kind }: FieldDraft): FieldDraft => ({ id, name, kind, isTypeUntold: true });

const toText = (field: FieldDraft): string =>
  JSON.stringify(field, (key, value: unknown) => (key === 'id' ? undefined : value));

export interface WrittenKind {
  readonly name: string;
  readonly value: string;
  readonly item: TreeItem;
}

/** The kinds of documents between which an item has a choice, and the item without it. */
export const splitKinds = (
  item: TreeItem,
): { readonly plain: TreeItem; readonly key?: string; readonly kinds: readonly WrittenKind[] } => {
  const choices = item.properties?.filter((field) => /^(?:one|any)Of$/.test(field.choice ?? '')) ?? [];
  for (const choice of choices) {
    const alternatives = choice.properties?.filter((each) => !isPlain(each)) ?? [];
    const isTold = (name: string): boolean =>
      new Set(alternatives.flatMap((each) => getTold(each, name) ?? [])).size === alternatives.length;
    const key = alternatives[0]?.properties?.map(getNameInDatabase).find(isTold);
    // Mongoose stores plain documents, too.
    const hasPlain = alternatives.length < (choice.properties?.length ?? 0);
    const hasKey = item.properties?.some((field) => getNameInDatabase(field) === key);
    if (key === undefined || !(hasPlain || hasKey)) continue;

    const plain = { ...item, properties: item.properties?.filter((field) => field !== choice) } as TreeItem;
    return { plain, key, kinds: nameKinds(alternatives, key) };
  }
  return { plain: item, kinds: [] };
};

const isPlain = (alternative: Field): boolean =>
  isNoneOfOthers(alternative) || (alternative.type === 'document' && !alternative.properties?.length);

const nameKinds = (alternatives: readonly Field[], key: string): readonly WrittenKind[] => {
  const names = new Set(alternatives.flatMap(({ displayName }) => textOf(displayName) || []));
  return alternatives.map((each) => {
    const value = getTold(each, key) ?? '';
    const properties = each.properties?.filter((field) => getNameInDatabase(field) !== key);
    return {
      name: names.size === alternatives.length ? (textOf(each.displayName) ?? value) : value,
      value,
      item: { ...each, properties } as TreeItem,
    };
  });
};

/** The only text that a required field may have. */
const getTold = ({ properties = [] }: Field, name: string): string | undefined => {
  const field = properties.find((each) => each.required && each.type === 'string' && getNameInDatabase(each) === name);
  const allowed = field && getProperty(field, 'enum');
  return Array.isArray(allowed) && allowed.length === 1 ? textOf(allowed[0]) : undefined;
};
