import { markLongNumber } from '../../common/bson/longNumbers.ts';
import { checkValues } from '../../config/values/checks/typedValues.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit } from '../../model/objects.ts';
import { findMarks } from '../../modelling/checks/markItem.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';

/**
 * The item without its invalid values. They are judged here, since the marks that it has may be older than its values, and
 * a model that no window has saved has none. A wrong name stays, since the item needs one.
 */
export const deleteWrongValues = <Item extends TreeItem>({ target, model }: ModelOfTarget, marked: Item): Item => {
  const item = omit(marked, ['error']) as Item;
  // The properties of an entity aren't those of a field.
  if (isOwner(model, item)) return item;
  const context = { target, model, objectRoot: item };
  const marks = findMarks({ target, item, category: 'field', context });
  const wrong = Object.keys(marks).filter((keyword) => marks[keyword] && !lasting.has(keyword));
  if (wrong.length === 0) return item;

  const lists = wrong.flatMap((keyword) => {
    const values = getProperty(item, keyword);
    if (!listKeywords.has(keyword) || !Array.isArray(values) || item.type === 'boolean') return [];
    const faults = checkValues({ target, field: item, values }, { uniqueItems: true });
    const valid = values.filter((_value, place) => !faults[place]);
    return valid.length > 0 ? [[keyword, valid] as const] : [];
  });
  return { ...omit(item, wrong), ...Object.fromEntries(lists) } as Item;
};

const isOwner = ({ collections, views, graphConnections }: Model, { id }: TreeItem): boolean =>
  [collections, views, graphConnections].some((list) => indexById<TreeItem>(list).has(id));

/** One wrong entry costs no other. */
const listKeywords: ReadonlySet<string> = new Set(['enum', 'examples']);

const lasting: ReadonlySet<string> = new Set(['name', 'code', 'sampleName', 'id', 'type', 'childType', 'properties']);

/** The number that a property holds, also as text. */
export const toNumber = (value: unknown): number | undefined =>
  value !== null && String(value).trim() !== '' && Number.isFinite(Number(value)) && typeof value !== 'boolean'
    ? Number(value)
    : undefined;

/** The number with all of its digits, as schemas, documents and scripts have it. */
export const toFullNumber = (value: unknown): unknown => markLongNumber(value) ?? toNumber(value);

/** The properties pane uses -1 in a count for "none". */
export const toCount = (value: unknown): number | undefined => {
  const count = toNumber(value);

  return count !== undefined && Number.isInteger(count) && count >= 0 ? count : undefined;
};
