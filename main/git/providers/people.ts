/*
 * Filters one list of people by another, comparing user IDs alone; missing lists are empty.
 */
import type { AssignableUser } from '../../../common/git/providers.ts';

export const withoutPeople = (
  people: readonly AssignableUser[] = [],
  removed: readonly AssignableUser[] = [],
): readonly AssignableUser[] => people.filter(({ userId }) => !removed.some((person) => person.userId === userId));
