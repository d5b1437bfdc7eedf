/*
 * Compares the model before and after a move, and lists the conditional fields that disappeared
 * from the places the moved fields came from.
 */
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listFields } from '../../model/treeWalks.ts';
import { getName } from '../items/idToNames.ts';
import { isMember } from '../keys/documentPaths.ts';
import { getItemByPath } from '../navigation.ts';

/**
 * Names the conditions that have gone because the fields which they ask for have moved away: "parcels: if weight".
 * @param moved where the fields were
 */
export const nameLostConditions = (before: Model, model: Model, moved: readonly IdPath[]): readonly string[] => {
  // A conditional that was moved itself, or lay inside a moved field, has only changed its place
  // and isn't reported.
  const along = new Set(moved.flatMap((path) => listIds(getItemByPath(before, path))));
  // Below the model's own definitions, three ids lead to a single definition: [model, block,
  // definition, field] is cut to the first three. Elsewhere the first id is the entity.
  const rootPaths = moved.map((path) => path.slice(0, path[0] === before.id ? 3 : 1));
  const names = rootPaths.flatMap((path) => {
    const [old, now] = [before, model].map((each) => getItemByPath(each, path));
    if (!old || !now || old === now) return [];

    const left = new Set(listFields(now).map(({ id }) => id));
    const lost = listFields(old).filter((each) => each.type === 'conditional' && !left.has(each.id));
    return lost.filter((each) => !along.has(each.id)).map((each) => `${getName(old)}: if ${listAskedFields(each)}`);
  });
  // Two fields moved out of one entity would report the same condition twice.
  return [...new Set(names)];
};

const listIds = (item: TreeItem | undefined): readonly Id[] =>
  item ? [item, ...listFields(item)].map(({ id }) => id) : [];

const listAskedFields = ({ properties = [] }: Field): string =>
  properties
    .filter(({ conditional }) => conditional === 'if')
    .flatMap((condition) => listFields(condition).filter(isMember).map(getName))
    .join(', ');
