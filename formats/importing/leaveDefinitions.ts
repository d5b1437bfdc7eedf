import { isEqual } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { replaceReferenceByAttributes } from '../../modelling/edits/referenceUse.ts';
import { getItemPathById, indexFields } from '../../modelling/fieldIndex.ts';
import { addDefinitionsToPaths } from '../../modelling/polyglot/addDefinitionsToPaths.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Strategy } from './conflicts.ts';
import { decideObjects, type Replacing } from './decideObjects.ts';
import type { DefinitionUse } from './definitionUses.ts';
import { listShownEntities } from './derivedEntities.ts';
import { rememberCollected } from './joining.ts';
import { describeType } from './statements.ts';

// What a file says anew of one use of a definition isn't meant for the others. That field gets the content of the
// definition first, with all that people have written there, and is merged with the file like any other.

/** Decides as `decideObjects` does, in a model in which such fields have content of their own. */
export const decideWithOwnContent = async (given: Model, parts: ModelParts, joining: Replacing) => {
  const { target } = joining;
  const answers: Strategy[] = [];
  const retypedIds = new Set<Id>();
  let model = given;
  for (;;) {
    const takeBack = rememberCollected(joining);
    let asked = 0;
    const choose: Replacing['choose'] = async (conflict) => {
      const place = asked;
      asked += 1;
      return (answers[place] ??= await joining.choose(conflict));
    };
    const uses: DefinitionUse[] = [];
    const decisions = await decideObjects(model, parts, { ...joining, choose, uses, retypedIds });
    const { leaving, retyped } = judgeUses(uses, retypedIds);
    const placed = leaving.flatMap((use) => {
      const path = findPath(model, use.reference);
      return path ? { ...use, path } : [];
    });
    const before = model;
    const takenIds = placed.length > 0 ? collectIds(model) : undefined;
    for (const { path } of placed) model = replaceReferenceByAttributes(target, model, path, takenIds);
    if (model === before && retyped.length === 0) return { ...decisions, model };

    for (const id of retyped) retypedIds.add(id);
    takeBack();
    for (const { path, reference, names } of placed) {
      const edit = { names, itemId: reference.id, keyword: 'type', before: describeType(target, reference) };
      joining.replaced.push({ edits: [edit], merged: { id: path[0] ?? '' }, category: 'collection' });
    }
  }
};

/**
 * Where a file says the same of all uses, the definition changes, and so it does where the file has it itself. A single
 * value with only one use leaves it.
 */
const judgeUses = (uses: readonly DefinitionUse[], known: ReadonlySet<Id>) => {
  const leaving = new Map<Id, DefinitionUse>();
  const retyped: Id[] = [];
  for (const [id, same] of Map.groupBy(uses, ({ definition }) => definition.id)) {
    const [{ definition, news, isOtherValue, isChangeable }] = same as [DefinitionUse];
    const told = new Set(same.map(({ reference }) => reference.id));
    const isOfAll =
      told.size >= (definition.definitionRefs?.length ?? 0) && same.every((use) => isEqual(use.news, news));
    const isRetyped = isOfAll && told.size > 1 && isOtherValue && isChangeable && !known.has(id);
    if (isRetyped) retyped.push(id);
    if (isRetyped || (isOfAll && !isOtherValue)) continue;
    const ofDefinition = same.find(({ isOfFile }) => isOfFile)?.news ?? [];
    for (const use of same)
      if (use.isOtherValue || (!use.isOfFile && !isEqual(use.news, ofDefinition))) leaving.set(use.reference.id, use);
  }
  return { leaving: [...leaving.values()], retyped };
};

const findPath = (model: Model, { id }: TreeItem): IdPath | undefined => {
  const path = getItemPathById(id, listShownEntities(model));
  const shared = model.definitions && indexFields(model.definitions).get(id)?.path;
  return path.length > 0 ? addDefinitionsToPaths(model, path) : shared && [model.id, ...shared];
};
