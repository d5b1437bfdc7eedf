/*
 * Turns entities, views and definitions into nested sections of the document. All of them resolve
 * the stored item first and then meet in describeObject, which joins the field structure, own
 * definitions, tabs and listings and hands the result to shelve. Definitions can hold definitions,
 * so describeObject and describeDefinition call each other through describeOwnDefinitions, with
 * the id path growing at each level. Nested entities recurse separately, by parent.
 */
import { getEntityLevel, getViewLevel } from '../../../config/levels/levelConfigs.ts';
import type { LevelConfig } from '../../../config/descriptors/levelConfig.ts';
import type { Entity } from '../../../model/entity.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { View } from '../../../model/view.ts';
import { getShownItem } from '../../../modelling/edits/shownItems.ts';
import { updateView } from '../../mongoDb/pipeline/updateView.ts';
import type { Section } from '../outline.ts';
import { shelve } from '../shelf.ts';
import { describeFields, getFieldTabs } from './fields.ts';
import { drawTreeOf } from './pictures.ts';
import { mapInTurn, type Scope } from './scope.ts';
import { describeTabs, getDescription } from './tabs.ts';

/** Nested entities are described below their parents. */
export const describeEntities = (scope: Scope, entities: readonly Entity[]): Promise<readonly Section[]> => {
  const known = indexById(entities);
  // An entity whose parent is not in the given list goes to the '' group and is described at the
  // top level; under its parent's id it would never be reached.
  const byParent = Map.groupBy(entities, ({ parentCollection = '' }) =>
    known.has(parentCollection) ? parentCollection : '',
  );
  const describe = async (entity: Entity): Promise<Section> => {
    const item = getShownItem(scope.model, entity);
    const label = scope.say('DOCUMENTATION___COLLECTION');
    const section = await describeObject(scope, { item, label, tabs: getEntityLevel(scope.target) });
    const sections = await mapInTurn(byParent.get(entity.id) ?? [], describe);
    if (sections.length === 0) return section;

    const title = scope.say('OBJECT___BROWSER_NESTED_COLLECTIONS');
    const nested: Section = { id: `${entity.id}-children`, rank: 'part', owner: section.title, title, sections };
    // Children are added to a copy after describeObject has returned, so they come last and are
    // not among the sections that shelve received for the parent.
    return { ...section, sections: [...(section.sections ?? []), nested] };
  };
  return mapInTurn(byParent.get('') ?? [], describe);
};

export const describeView = (scope: Scope, stored: View): Promise<Section> => {
  const { target, model, say } = scope;
  const item = updateView({ target, model, view: getShownItem(model, stored) as View });
  const label = say('DOCUMENTATION___VIEW') || say('DOCUMENTATION___VIEW_KIND');
  return describeObject(scope, { item, label, tabs: getViewLevel(target) });
};

/** Describes a definition of the model, or of the item at the end of this path. */
export const describeDefinition = (
  scope: Scope,
  stored: TreeItem,
  above: IdPath = [scope.model.id, scope.model.definitions?.id ?? ''],
): Promise<Section> => {
  const item = getShownItem(scope.model, stored);
  // For a definition d in block b of entity e the path is [e, b, d]. getOwnerId in the property
  // rows relies on this shape to find d as the owner of its fields.
  const path = [...above, item.id];
  const label = scope.say('DOCUMENTATION___DEFINITION');
  return describeObject(scope, { item, label, path, tabs: getFieldTabs(scope, item) });
};

interface DescribedObject {
  readonly item: TreeItem;
  readonly label: string;
  readonly tabs: LevelConfig;
  readonly path?: readonly Id[];
}

const describeObject = async (
  scope: Scope,
  { item, label, tabs, path = [item.id] }: DescribedObject,
): Promise<Section> => {
  const title = scope.nameOf(item);
  // The title is reported before any part is built, so an owner is announced ahead of the
  // definitions inside it.
  await scope.step(title);
  const parts = [
    ...describeStructure(scope, path, title),
    ...(await describeOwnDefinitions(scope, item, path)),
    ...describeTabs(scope, { item, path, tabs }),
    ...getListings(scope, item.id),
  ];
  // Only the direct parts get this owner; sections deeper down are left as they are.
  const sections = parts.map((part) => ({ ...part, owner: title }));
  return shelve(scope.shelf, { id: item.id, rank: 'object', label, title, blocks: getDescription(item), sections });
};

/** The fields of an entity, a view, an edge or a definition: as a tree, and as a table. */
export const describeStructure = (scope: Scope, path: readonly Id[], name: string): readonly Section[] => {
  const fields = describeFields(scope, path);
  // Without a table of fields there is no tree either.
  if (!fields) return [];

  const blocks = scope.options.entityDiagrams ? drawTreeOf(scope, { path, title: name }) : [];
  const tree: Section = { rank: 'part', title: scope.say('DOCUMENTATION___TREE_DIAGRAM'), blocks };
  return [...(blocks.length > 0 ? [tree] : []), fields];
};

const describeOwnDefinitions = async (
  scope: Scope,
  { definitions }: TreeItem,
  path: readonly Id[],
): Promise<readonly Section[]> => {
  if (!definitions?.properties?.length) return [];
  const sections = await mapInTurn(definitions.properties, (definition) =>
    describeDefinition(scope, definition, [...path, definitions.id]),
  );
  return [{ id: definitions.id, rank: 'part', title: scope.say('DOCUMENTATION___DEFINITIONS'), sections }];
};

/**
 * A listing's own rank, if it has one, wins over 'part', since it is spread last.
 */
export const getListings = ({ listings }: Scope, id: Id): readonly Section[] =>
  (listings?.get(id) ?? []).map((listing) => ({ rank: 'part', ...listing }));
