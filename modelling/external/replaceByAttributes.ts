import type { Sliced } from '../../common/breathe.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { treeLists } from '../../model/modelParts.ts';
import { withChanges } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { listIds, putContentInEntity } from '../edits/polyglotItems.ts';
import { redirectLinks, putContentInField, type Replacement } from '../edits/referenceUse.ts';
import { getItemByPathWithoutResolvedReferenceDiff } from '../navigation.ts';
import { listUsers } from './copies.ts';

interface Replacing extends ModelOfTarget {
  /** The ids of the external definitions. All when left out. */
  readonly ids?: ReadonlySet<Id> | undefined;
  /** Called with the share that is done, from 0 to 1. */
  readonly onProgress?: (fraction: number) => void;
}

/**
 * Replaces all references to these definitions by their content, in fields and entities. The lists of users in the
 * definitions are updated by `repairLinks` afterwards.
 */
export function* replaceByAttributesAllExternalReferences({
  target,
  model,
  ids,
  onProgress,
}: Replacing): Sliced<Model> {
  const paths = listUsers(model, ids).toSorted((one, other) => other.length - one.length);
  let replaced = model;
  let count = 0;
  const tick = () => onProgress?.((count += 1) / paths.length);
  // A reference inside of another gets a new path when the outer one is replaced, so the deepest are replaced first.
  for (const equallyDeep of Map.groupBy(paths, ({ length }) => length).values()) {
    replaced = yield* replaceAll({ target, model: replaced }, equallyDeep, tick);
  }
  return replaced;
}

/**
 * Each tree is changed in a model that contains only this tree, since the cost of a change grows with the length of the
 * model's lists.
 */
function* replaceAll({ target, model }: ModelOfTarget, paths: readonly IdPath[], tick: () => void): Sliced<Model> {
  const takenIds = listIds(model);
  const trees = new Map<Id, TreeItem | undefined>();
  const replacements: Replacement[] = [];
  for (const path of paths) {
    const treePath = path.slice(0, path[0] === model.id ? 3 : 1);
    const id = treePath.at(-1) ?? '';
    const alone = changeTreeLists(model, (list) => {
      const tree = indexById(list).get(id);
      return tree ? [trees.get(id) ?? tree] : list;
    });
    const editing = { target, model: alone };
    const replaced =
      path.length === 1
        ? putContentInEntity(editing, id, takenIds)
        : putContentInField(editing, path, undefined, takenIds);
    if (replaced) {
      trees.set(id, getItemByPathWithoutResolvedReferenceDiff(replaced.model, treePath));
      replacements.push(replaced.replacement);
    }
    tick();
    yield;
  }
  const joined = changeTreeLists(model, (list) => mapList(list, (tree) => trees.get(tree.id) ?? tree));
  return redirectLinks({ target, model: joined }, replacements);
}

const changeTreeLists = (model: Model, change: (list: readonly TreeItem[]) => readonly TreeItem[]): Model => {
  const { definitions } = model;
  const properties = definitions?.properties && (change(definitions.properties) as readonly Definition[]);
  return withChanges(model, {
    ...Object.fromEntries(treeLists.map((name) => [name, model[name] && change(model[name])])),
    definitions: definitions && withChanges(definitions, { properties }),
  });
};
