/*
 * Removes outdated values from an item as a rule tells it. A rule either folds a field with a
 * single alternative into a plain field, or names a place and what to remove there; that may be a
 * string, or a second path with its own value, followed from that place. The result is returned,
 * so callers must go on with it.
 */
import { isEqual } from '../../common/records.ts';
import type { DeleteRule } from '../../config/plugins/modelAdapters.ts';
import { isRecord, omit, setByKeys } from '../../model/objects.ts';
import { changeAlongPath } from './changeAlongPath.ts';

type Values = Readonly<Record<string, unknown>>;

/** Applies one rule. An item that doesn't match it is returned unchanged. */
export const deleteByAdapter = <Item extends object>(rule: DeleteRule, item: Item): Item => {
  if ('type' in rule) return rule.type === 'MakeSingleType' ? makeSingleType(item) : item;

  const { key, value } = rule;
  if (typeof value === 'string')
    return changeAlongPath(item, { path: key }, (present) => (present === value ? undefined : present));
  if (!isRecord(value) || !isRecord(value.value)) return item;

  const keys = key.split('.');
  // Only records are followed, so a list on the way leaves the item unchanged; a list at the end
  // is accepted.
  const present = keys.reduce<unknown>((owner, name) => (isRecord(owner) ? owner[name] : undefined), item);
  const { key: path = '', value: unwanted } = value.value;
  return typeof present === 'object' && present !== null
    ? setByKeys(item, keys, deleteByPath(path, unwanted, present))
    : item;
};

/** Deletes a value wherever a dotted path leads to it. A step into a list leads into all of its elements. */
export const deleteByPath = <Owner extends object>(path: string, value: unknown, owner: Owner): Owner =>
  deleteAt(path.split('.'), value, owner) as Owner;

const deleteAt = ([key = '', ...rest]: readonly string[], value: unknown, owner: unknown): unknown => {
  // A list uses up one step, whatever it says: "*.engine" becomes "engine" for each element.
  if (Array.isArray(owner)) return rest.length === 0 ? owner : owner.map((element) => deleteAt(rest, value, element));
  if (!isRecord(owner)) return owner;
  if (rest.length === 0) return deleteIfEqual(owner, key, value);

  const below = owner[key];
  // The key has already led to the list, so "storage.engine" needs no "*".
  if (Array.isArray(below)) return { ...owner, [key]: below.map((element) => deleteAt(rest, value, element)) };
  return isRecord(below) ? { ...owner, [key]: deleteAt(rest, value, below) } : owner;
};

const deleteIfEqual = <Owner extends object>(owner: Owner, key: string, value: unknown): Owner =>
  Object.hasOwn(owner, key) && isEqual(Reflect.get(owner, key), value) ? omit(owner, [key]) : owner;

/**
 * The single type is spread last, so its "string" replaces "multiple".
 */
const makeSingleType = <Item extends object>(item: Item): Item => {
  const { type, multipleTypes } = item as Values;
  if (type !== 'multiple' || !Array.isArray(multipleTypes) || multipleTypes.length !== 1) return item;

  // The field keeps its id.
  return { ...omit(item, ['multipleTypes']), ...omit(multipleTypes[0] as Values, ['id']) };
};
