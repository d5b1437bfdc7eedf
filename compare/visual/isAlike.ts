import { isRecordOrList } from '../../common/records.ts';
import { isBlank, isRecord } from '../../model/objects.ts';

/**
 * Whether two values say the same to a person. What is empty or off says as little as what isn't there; plain lists may
 * be in another order; and the id of a row says nothing of what is in it.
 */
export const isAlike = (one: unknown, other: unknown): boolean => {
  if (one === other) return true;
  if (!isRecordOrList(one) && !isRecordOrList(other)) return saysNothing(one) && saysNothing(other);
  if (Array.isArray(one) && Array.isArray(other)) return areListsAlike(one, other);
  if (Array.isArray(one) || Array.isArray(other)) return isBlank(one) && isBlank(other);

  const left = isRecord(one) ? one : {};
  const right = isRecord(other) ? other : {};
  if (!(isRecord(one) || saysNothing(one)) || !(isRecord(other) || saysNothing(other))) return false;
  return (
    Object.keys(left).every((key) => key === 'id' || isAlike(left[key], right[key])) &&
    Object.keys(right).every((key) => key === 'id' || Object.hasOwn(left, key) || isAlike(undefined, right[key]))
  );
};

const saysNothing = (value: unknown): boolean => value === false || isBlank(value);

const areListsAlike = (one: readonly unknown[], other: readonly unknown[]): boolean => {
  if (one.length !== other.length) return false;
  if (one.every((value, index) => isAlike(value, other[index]))) return true;
  if (one.some(isRecordOrList) || other.some(isRecordOrList)) return false;

  const counts = new Map<unknown, number>();
  for (const value of one) counts.set(value, (counts.get(value) ?? 0) + 1);
  for (const value of other) counts.set(value, (counts.get(value) ?? 0) - 1);
  return [...counts.values()].every((count) => count === 0);
};
