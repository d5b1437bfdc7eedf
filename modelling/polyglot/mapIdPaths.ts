import type { IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { isRecord } from '../../model/objects.ts';

/**
 * Changes every list of texts in a value, at any depth, since targets store id paths under keys of their own. `change`
 * recognises a path by its ids, and returns any other list unchanged.
 */
export const mapIdPaths = <Value>(value: Value, change: (path: IdPath) => IdPath): Value => {
  if (Array.isArray(value)) {
    return (typeof value[0] === 'string' ? change(value) : mapList(value, (each) => mapIdPaths(each, change))) as Value;
  }
  if (!isRecord(value)) return value;

  let changed = value;
  for (const key in value) {
    const member = value[key];
    const mapped = typeof member === 'object' ? mapIdPaths(member, change) : member;
    if (mapped !== member) changed = { ...changed, [key]: mapped };
  }
  return changed;
};
