import { getProperty, isBlank, omit, pick, textOrEmpty } from '../../model/objects.ts';
import { noteKeys } from '../../model/propertyRoles.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getEntityModelConfig } from '../../modelling/items/defaults.ts';
import { inSlices } from '../../common/breathe.ts';
import { shortenList } from '../../common/shortenList.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { isEqual } from '../../common/records.ts';
import type { Container } from '../../model/container.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { replaceMovedPaths } from '../../modelling/edits/replaceMovedPaths.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isMultipleStructureField, isStructureType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import type { PathChange } from '../../modelling/paths/rewritePaths.ts';
import { insertDefinitionToSource } from '../../modelling/references/definitionSources.ts';
import { generateReferenceDiff } from '../../modelling/references/generateDiff.ts';
import type { Decision } from './conflicts.ts';
import type { Decisions, ObjectDecisions, Replacing } from './decideObjects.ts';
import { addDefinitionsToPaths } from '../../modelling/polyglot/addDefinitionsToPaths.ts';
import { getShownContent, withOriginOf, restorePolyglotReferences } from './derivedEntities.ts';
import { keepEditsOfRecord } from './keepEdits.ts';
import type { Sides } from './keepValues.ts';
import { star } from './movedFields.ts';
import { nameInSchema } from './namesOfModel.ts';
import { note, placeOf, readNotes } from '../reading/objectNotes.ts';
import { findLostFields, removeLinksToLostFields } from './removeLinksToLostFields.ts';
import { joinPlace, listPlaces } from './statements.ts';
import { createIdReplacer, isSampled, type Joining, type Kept } from './joining.ts';
import { removeOtherKeyFields, joinContainer, joinItem } from './joinItems.ts';

/** Adds the new objects of a file to the model, and replaces those that were merged or replaced. */
export const joinObjects = async (model: Model, decisions: Decisions, joining: Joining): Promise<Model> => {
  const { target, changed, breathe } = joining;
  const replaceIds = createIdReplacer(model, joining);
  const successors = new Map<Id, TreeItem>();
  const lost = new Set<Id>();
  const moves: PathChange[] = [];

  /** Collects the successors of existing objects, and returns the new ones. */
  const listNew = async <Item extends TreeItem>(list: readonly Decision<Item>[], category: ItemCategory) => {
    const added: Item[] = [];
    for (const decision of list) {
      await breathe();
      const { item: read, existing, strategy } = decision;
      const isRecordMerged = category === 'bucket' && existing && strategy === 'merge';
      const { read: told, edits = [] } = isRecordMerged
        ? keepEditsOfRecord(model, { own: existing, read: replaceIds(read) }, joining)
        : { read: replaceIds(read), ...decision };
      const item =
        existing && category === 'collection' && strategy === 'merge'
          ? withoutPresets(told, { target, existing, isOfStorage: describesStorage(joining, read) })
          : told;
      if (!existing || !strategy) {
        added.push(item);
        continue;
      }
      const known = { isLasting: read.id === existing.id, isSampled: isSampled(joining, read) };
      const merging = { ...decision, item, existing, strategy, edits, category, ...known };
      const succession = createSuccessor(model, merging, joining);
      if (!succession) continue;
      successors.set(existing.id, succession.successor);
      changed.set(existing.id, strategy);
      for (const id of succession.lostIds) lost.add(id);
      moves.push(...succession.moves);
    }
    return added;
  };
  const buckets = await listNew(decisions.containers, 'bucket');
  const collections = await listNew(decisions.entities, 'collection');
  const views = await listNew(decisions.views, 'view');
  const definitions = await listNew(decisions.definitions, 'field');

  const replaceAll = <Item extends TreeItem>(list: readonly Item[] = []): readonly Item[] =>
    mapList(list, (item) => {
      const successor = successors.get(item.id) as Item | undefined;
      return successor ?? (isStructureType(item) ? { ...item, properties: replaceAll(item.properties) } : item);
    });
  const joined: Model = {
    ...model,
    buckets: [...replaceAll(model.buckets), ...buckets],
    collections: [...replaceAll(model.collections), ...collections],
    views: [...replaceAll(model.views), ...views],
    ...(model.definitions &&
      decisions.definitions.length > 0 && {
        definitions: {
          ...model.definitions,
          properties: insertDefinitionToSource(target, replaceAll(model.definitions.properties), definitions),
        },
      }),
  };
  return inSlices(
    removeLinksToLostFields(replaceMovedPaths(target, joined, moves), { target, before: model, lost }),
    breathe,
  );
};

/** Whether the source knows how the database stores the entity, as opposed to files with documents or schemas. */
const describesStorage = ({ isOfDatabase, describedIds }: Joining, { id }: TreeItem): boolean =>
  isOfDatabase === true || describedIds?.includes(id) === true;

/**
 * The read entity without what each new one has, such as the validation that is off: its source said none of that. A
 * database says it of all that it has, but not how a stream works that isn't there.
 */
const withoutPresets = <Item extends TreeItem>(
  read: Item,
  {
    target,
    existing,
    isOfStorage,
  }: { readonly target: TargetConfigs; readonly existing: TreeItem; readonly isOfStorage: boolean },
): Item => {
  const presets = Object.entries(getEntityModelConfig(target, 'collection') ?? {});
  const descriptors = getConfigStructureByItemAndCategory({ target, item: read, category: 'collection' });
  const isSaid = (keyword: string): boolean => {
    const condition = descriptors.find(({ fieldKeyword }) => fieldKeyword === keyword)?.dependency;
    return isOfStorage && (!condition || checkDependency({ condition, item: read }));
  };
  const isPreset = ([keyword, value]: readonly [string, unknown]): boolean =>
    getProperty(existing, keyword) !== undefined && isEqual(getProperty(read, keyword), value) && !isSaid(keyword);
  return omit<object>(
    read,
    presets.filter(isPreset).map(([keyword]) => keyword),
  ) as Item;
};

interface Succession extends Decision<TreeItem> {
  readonly existing: TreeItem;
  readonly strategy: NonNullable<Decision<TreeItem>['strategy']>;
  readonly category: ItemCategory;
  /** Whether the file has the object under the id that it has in the model. */
  readonly isLasting: boolean;
  readonly isSampled: boolean;
}

/** The successor of an object of the model, and the fields that are lost with the old one. */
export const createSuccessor = (model: Model, succession: Succession, joining: Joining) => {
  const { existing, arranged = existing, edits = [], category, item } = succession;
  const shown = getShownContent(model, existing);
  const isMerged = succession.strategy === 'merge';
  const isView = category === 'view';
  const own = isView && isMerged ? withColumnsOfQuery(model, { own: arranged, read: item }, joining) : arranged;
  const joined = joinContent({ ...succession, existing: own }, joining);
  const content = category === 'bucket' || isView ? withOriginOf(existing, joined) : joined;
  joining.replaced.push({ edits, merged: content, category });
  const successor =
    shown === existing
      ? content
      : generateReferenceDiff({
          target: joining.target,
          model,
          reference: existing,
          content: restorePolyglotReferences(model, shown, content),
          onBlocked: (warning) => void joining.warnings.push(warning),
        });
  // Other documents may still have the fields that a sample lacks.
  const isWhole = joining.isWhole && !succession.isSampled;
  if (!isView && isMerged && isWhole) {
    const isOfSource = createOriginCheck(model, existing, joining);
    const isLost = (field: TreeItem): boolean => !joining.untoldIds.has(field.id) && isOfSource(field);
    joining.kept.push(...listKept({ own: arranged, read: item }, isLost, nameInSchema(model, existing)));
  }
  // In a newer dump, most objects haven't changed, and don't have to be measured and drawn again.
  if (isEqual(successor, existing)) return undefined;
  const moves = findMoves(model, { before: shown, after: content, isDefinition: category === 'field' });
  const lostIds = findLostFields(shown, content);
  const names = isMerged && lostIds.length > 0 ? shortenList(nameGone(model, shown, { lostIds, joining })) : [];
  if (names.length > 0)
    joining.warnings.push(getTargetText(joining.target, 'IMPORT___REMOVED', { names: names.join(', ') }));
  return { successor, lostIds, moves };
};

/**
 * A view has the columns of its query, in their order. What a new query doesn't show any more goes, unless people have
 * written something on it, or show it in a view of their own. Tables keep what their source has lost, since that may hold data.
 */
const withColumnsOfQuery = (model: Model, { own, read }: Sides<TreeItem, TreeItem>, joining: Joining): TreeItem => {
  const [before, now] = [own, read].map((view) => textOrEmpty(getProperty(view, 'selectStatement')));
  const { properties: columns = [] } = read;
  const known = indexById(own.properties);
  // A polyglot model has no queries. What is new in the list tells that it is another one.
  const isNew = ({ id }: TreeItem): boolean => !known.has(id) && !joining.returnedIds.has(id);
  // Documents of today may lack what their view has shown before.
  const isKnown = now ? !star.test(now) : joining.isOfDatabase && !joining.isOfDocuments;
  if (!isKnown || columns.length === 0 || (now === before && !columns.some(isNew))) return own;

  const lost = without(own.properties ?? [], ({ id }) => indexById(columns).has(id));
  const isEdited = createEditCheck(model, own, joining);
  const isShown = ({ id }: TreeItem): boolean =>
    model.views?.some(
      (view) => view.properties?.some((each) => each.refIdPath?.includes(id)) && !joining.isComing(view),
    ) ?? false;
  const kept = lost.filter((field) => isEdited(field) || isShown(field));
  joining.kept.push(
    ...kept.map((field) => ({ id: field.id, name: [nameInSchema(model, own), getName(field)].join('.') })),
  );
  return { ...own, properties: [...columns.flatMap(({ id }) => known.get(id) ?? []), ...kept] };
};

/** Creates a check whether people have added, renamed or described a field. */
const createEditCheck = (model: Model, item: TreeItem, joining: Joining): ((field: TreeItem) => boolean) => {
  const digest = readNotes(model, item.id, joining);
  return (field) => {
    const place = listPlaces(item).get(field.id) ?? '';
    const written = Object.entries(pick(field, noteKeys)).filter(([, value]) => !isBlank(value));
    const statements = written.map(([keyword, value]) => ({ place: joinPlace(place, keyword), value }));
    const isPart = isMultipleStructureField(field as Field);
    return Boolean(field.name) && !isPart && ![note(`id ${field.id}`, place), ...statements].every(digest.hasSaid);
  };
};

interface Loss {
  readonly lostIds: readonly Id[];
  readonly joining: Joining;
}

/** What people have written, and what has no place any more: a document may be a text now. */
const nameGone = (model: Model, before: TreeItem, { lostIds, joining }: Loss): readonly string[] => {
  const fields = indexFields(before);
  const isEdited = createEditCheck(model, before, joining);
  const gone = new Set(lostIds.filter((id) => isEdited(fields.get(id)?.field ?? { id })));
  return [...gone].flatMap((id) => {
    const { path = [] } = fields.get(id) ?? {};
    if (path.some((above) => above !== id && gone.has(above))) return [];
    return [getName(before), ...path.flatMap((each) => fields.get(each)?.field.name || [])].join('.');
  });
};

/**
 * Creates a check whether a field has come from this source, or from any if this one is new: it may be an old one under
 * another name. In older models, nobody knows which fields people have added.
 */
const createOriginCheck = (model: Model, item: TreeItem, joining: Joining): ((field: TreeItem) => boolean) => {
  const digest = readNotes(model, item.id, joining);
  const known = digest.own.isEmpty ? digest : digest.own;
  return (field) => {
    // People make definitions of fields, which their source still has.
    const place = indexById(item.definitions?.properties).has(field.id) && listPlaces(item).get(field.id);
    return place
      ? known.hasSaid(note(`id ${field.id}`, place))
      : digest.isEmpty || known.has(placeOf(`id ${field.id}`));
  };
};

/** The fields that a source has had before, and that only the model has now, such as "orders.note". */
const listKept = (
  { own, read }: Sides<TreeItem, TreeItem>,
  isLost: (field: TreeItem) => boolean,
  above: string,
): readonly Kept[] => [
  ...(own.properties ?? []).flatMap((field) => {
    const name = [above, ...(getName(field) ? [getName(field)] : [])].join('.');
    const partner = indexById(read.properties).get(field.id);
    if (partner) return partner.properties?.length ? listKept({ own: field, read: partner }, isLost, name) : [];
    // The fields of a choice are named one by one.
    if (field.choice ?? field.subschema) return listKept({ own: field, read: { id: '' } }, isLost, name);
    return field.containerLevelKey || !getName(field) || !isLost(field) ? [] : { id: field.id, name };
  }),
  ...(own.definitions?.properties ?? []).flatMap((definition) => {
    const partner = indexById(read.definitions?.properties).get(definition.id);
    const name = `${above}.${getName(definition)}`;
    if (!partner) return isLost(definition) ? { id: definition.id, name } : [];
    return listKept({ own: definition, read: partner }, isLost, name);
  }),
];

interface Change {
  readonly before: TreeItem;
  readonly after: TreeItem;
  readonly isDefinition: boolean;
}

const findMoves = (model: Model, { before, after, isDefinition }: Change): readonly PathChange[] => {
  const above = isDefinition ? [model.id, model.definitions?.id ?? ''] : [];
  const now = indexFields(after);
  return [...indexFields(before).values()].flatMap(({ field, path }) => {
    const newPath = now.get(field.id)?.path;
    if (!newPath || isSamePath(path, newPath)) return [];
    const [from, to] = addDefinitionsToPaths(model, [path, newPath]);
    return [{ oldPath: [...above, ...from], newPath: [...above, ...to] }];
  });
};

const joinContent = (
  { item, existing, strategy, category, isLasting, isSampled, isKeyNew, tellsSizes }: Succession,
  { target, mergeSourceId, removedIds }: Joining,
): TreeItem => {
  // Containers that only have the same name may be different ones.
  if (category === 'bucket' && !isLasting)
    return strategy === 'merge' ? joinContainer(existing as Container, item as Container) : item;

  // In documents, keys are only guessed.
  const isRekeyed = category === 'collection' && isKeyNew && !isSampled;
  const own = isRekeyed ? removeOtherKeyFields(target, existing, item) : existing;
  const successor = strategy === 'merge' ? joinItem(own, item, { target, category, mergeSourceId, tellsSizes }) : item;
  // Links between nested entities stay, whatever the file says.
  const nesting = ['childCollection', 'parentCollections'].flatMap((keyword) => {
    const ids = new Set(
      [getProperty(existing, keyword), getProperty(item, keyword)].flatMap((list) => (list ?? []) as Id[]),
    );
    return ids.size > 0 ? [[keyword, [...ids].filter((id) => !removedIds.has(id))]] : [];
  });
  return nesting.length > 0 ? { ...successor, ...Object.fromEntries(nesting) } : successor;
};

/**
 * Removes the content of replaced containers, with its relationships. Objects that the file brings again stay until
 * their successors replace them, so that they keep their boxes and the links from outside.
 */
export const emptyContainers = (model: Model, { entities, views }: ObjectDecisions, joining: Replacing): Model => {
  const { target, idMap, replacedIds, removedIds, unreadNames = [] } = joining;
  if (replacedIds.size === 0) return model;

  const isUnread = (item: TreeItem): boolean =>
    unreadNames.some((name) => name === getName(item) || name === item.code);
  const members = [model.collections, model.views, model.decorativeSymbols]
    .flatMap((list): readonly TreeItem[] => list ?? [])
    .filter((item) => replacedIds.has(String(item.bucketId)) && !isUnread(item));
  const coming = new Set([...entities, ...views].map(({ existing }) => existing?.id));
  const gone = [
    ...members.filter(({ id }) => !coming.has(id)),
    ...(model.relationships ?? []).filter(({ childCollection = '' }) => indexById(members).has(childCollection)),
  ].map(({ id }) => id);
  // Relationships that the file brings again keep their ids, and so their lines in the diagram.
  const paired = new Set(Object.values(idMap));
  for (const id of gone) if (!paired.has(id)) removedIds.add(id);

  return withoutObjects(target, model, new Set(gone));
};
