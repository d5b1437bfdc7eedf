import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';

/** Escapes a name for paths whose steps are separated by slashes. */
export const escapeUrlSlashes = (name: string): string => name.replaceAll('/', '%2F');

/** The properties by which an item is recognised among its siblings. */
export interface NamedItem {
  readonly name?: string;
  readonly code?: string;
  readonly type?: string;
  readonly choice?: string;
  readonly arrayItem?: boolean;
  readonly subschema?: boolean;
}

/** Whether a step of a path of names means the item. An item without a name is recognised by its kind or its place. */
export const isMeant = (item: NamedItem, index: number, step: string): boolean => {
  if (item.type === 'choice' && item.choice === step) return true;
  if (item.arrayItem || item.subschema) return step === String(index) || step === `[${index}]`;

  return [item.name, item.code].some((name) => name && (name === step || escapeUrlSlashes(name) === step));
};

/**
 * Finds an item by a path as JSON Schema writes it, "properties/address/properties/city". The keywords may be left out,
 * and a field may have the name of one.
 * @param show returns what an item shows, so that the search goes on through references
 */
export const findItemByNames = (
  item: TreeItem | undefined,
  steps: readonly string[],
  show: (item: TreeItem) => TreeItem | undefined = (same) => same,
): TreeItem | undefined => {
  const [step, ...rest] = steps;
  if (step === undefined || !item) return item;

  const shown = show(item) ?? item;
  const inDefinitions =
    step === 'definitions' && rest.length > 0 ? findItemByNames(shown.definitions, rest, show) : undefined;
  if (inDefinitions) return inDefinitions;

  const [next = '', ...afterNext] = rest;
  const isKeyword = keywords.has(step) && rest.length > 0;
  const behindKeyword = isKeyword ? findItemByNames(findChild(shown, next), afterNext, show) : undefined;
  // A single schema for all entries of a list has no number.
  const findOnlyItem = () => (step === 'items' ? findItemByNames(findChild(shown, '0'), rest, show) : undefined);
  return behindKeyword ?? findItemByNames(findChild(shown, step), rest, show) ?? findOnlyItem();
};

const findChild = ({ properties }: TreeItem, step: string): Field | undefined =>
  properties?.find((field, index) => isMeant(field, index, step));

const keywords: ReadonlySet<string> = new Set(['properties', 'patternProperties', 'items', 'prefixItems']);

/** The ids of the fields along a path of names. Empty when one of them isn't there. */
export const getFieldPathByNamePath = (
  [name, ...rest]: readonly string[],
  fields: readonly Field[] | undefined,
  isTechnical = false,
): IdPath => {
  const field = fields?.find((candidate) => (isTechnical && candidate.code ? candidate.code : candidate.name) === name);
  if (!field || name === undefined) return [];
  if (rest.length === 0) return [field.id];

  const below = getFieldPathByNamePath(rest, field.properties, isTechnical);
  return below.length > 0 ? [field.id, ...below] : [];
};
