import type { TargetConfigs } from '../../config/target.ts';
import { followNames } from '../../formats/following/followNames.ts';
import type { Document } from '../../model/document.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getSourceNotes, withSourceDigests } from '../../model/sourceDigest.ts';
import {
  changeObjects,
  findDerivedObjects,
  getDefinitionsOf,
  getLinks,
  type ObjectDefinition,
  type PolyglotLink,
} from '../../modelling/polyglot/links.ts';
import { createDerivedObject } from '../../modelling/polyglot/updating/derivedObjects.ts';
import { followMovedFields } from '../../modelling/polyglot/updating/followMovedFields.ts';
import { getSurroundings } from '../../modelling/polyglot/updating/ownWork.ts';
import { deriveReadByBoth } from '../../modelling/polyglot/updating/readByBoth.ts';
import { withOriginalIds } from '../visual/movedCopies.ts';
import { isSameDefinition } from './mergeItems.ts';

/**
 * A branch of a derived model may have read a file that the other one knows through its polyglot model. What both have
 * got from it is derived on both then, as after an update.
 */
export const deriveRead = (target: TargetConfigs, own: Document, other: Document): Document =>
  own.model.vodaravoDefinitions === other.model.vodaravoDefinitions
    ? own
    : getLinks(other.model).reduce((document, link) => {
        const source = { link, model: asSource(other.model, link), idMap: {} };
        const { model, newIds } = deriveReadByBoth({ target, model: document.model, source });
        return model === document.model ? document : { model, layout: replaceIdsByMap(newIds, document.layout) };
      }, own);

/**
 * The common version with what both sides have got from a polyglot model since: what they have otherwise are edits. Its
 * texts have the new names, as after an update.
 */
export const withSharedDefinitions = <Base extends Document>(
  target: TargetConfigs,
  base: Base,
  { left, right }: Readonly<Record<'left' | 'right', Document>>,
): Base => {
  const { vodaravoDefinitions: block = left.model.vodaravoDefinitions } = base.model;
  const [own, other] = [left, right].map(({ model }) => model.vodaravoDefinitions?.properties);
  if (!block || !own || !other) return base;

  const known = base.model.vodaravoDefinitions?.properties ?? [];
  const isShared = (now: Definition): boolean => isSameDefinition(now, indexById(other).get(now.id));
  const changed = mapList(known, (before) => {
    const now = indexById(own).get(before.id);
    return now && isShared(now) ? now : before;
  });
  const added = own.filter((now) => !indexById(known).has(now.id) && isShared(now));
  if (changed === known && added.length === 0) return base;

  const vodaravoDefinitions = { ...block, properties: [...changed, ...added] };
  const derived = withDerived({ ...base.model, vodaravoDefinitions }, added, [left.model, right.model]);
  const model = followMovedFields(derived, base.model);
  return withOriginalIds({ ...base, model: followNames({ target, model, before: base.model }) });
};

/** The model with the objects that both sides have derived from these definitions, though one may have deleted them. */
const withDerived = (model: Model, definitions: readonly Definition[], sides: readonly Model[]): Model => {
  if (definitions.length === 0) return model;
  const added = new Map<Id, TreeItem>();
  // Others may show or join what one side has deleted.
  const objectIds = new Map(sides.flatMap((side) => [...getSurroundings(side).objectIds]));
  for (const side of sides) {
    const objects = findDerivedObjects(side);
    const around = { ...getSurroundings(side), objectIds };
    for (const definition of definitions) {
      const [object] = objects.get(definition.id) ?? [];
      if (!object || added.has(definition.id)) continue;
      const derived = createDerivedObject(definition as ObjectDefinition, object.id, around);
      const { definitions: block } = object;
      added.set(
        definition.id,
        block ? { ...derived, definitions: { ...derived.definitions, ...block, properties: [] } } : derived,
      );
    }
  }
  return changeObjects(model, (objects, kind) => {
    const missing = definitions.flatMap(({ id, definitionEntityType }) => {
      const object = definitionEntityType === kind ? added.get(id) : undefined;
      return object && !indexById(objects).has(object.id) ? object : [];
    });
    return missing.length > 0 ? [...objects, ...missing] : objects;
  });
};

/** What a derived model knows of its polyglot model. */
export const asSource = (model: Model, link: PolyglotLink): Model => {
  const definitions = getDefinitionsOf(model, link);
  const objects = findDerivedObjects(model);
  const notes = definitions.flatMap(({ id }) =>
    (objects.get(id) ?? []).slice(0, 1).map((object) => [id, getSourceNotes(model, object.id)] as const),
  );
  const known = changeObjects(model, (_, kind) =>
    definitions.flatMap((each) => (each.definitionEntityType === kind ? omit(each, ['definitionRefs']) : [])),
  );
  return withSourceDigests(known, Object.fromEntries(notes));
};
