import { isEqual } from '../../common/records.ts';
import { shortenList } from '../../common/shortenList.ts';
import { createBreather, inSlices, mapBreathing, type Breathe } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import { mapFields, mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { hasNewNotes, unknownSource, withLastReading } from '../../model/sourceDigest.ts';
import { withNote } from '../../model/systemData.ts';
import { omit } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { listFields } from '../../model/treeWalks.ts';
import type { View } from '../../model/view.ts';
import { fitToKeys, fitUnsized, keepLengthsOfKeys } from '../../modelling/columnTypes/unsizedColumns.ts';
import { checkNamesBelow, checkNamesOfObjectsInSlices } from '../../modelling/checks/checkAllNames.ts';
import { getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';
import type { SourceKind } from '../../modelling/lineage/sourceKinds.ts';
import {
  createModelSource,
  nameSource,
  extendEntityWithSource,
  extendFieldWithSource,
  renewSource,
  withRenewedSource,
} from '../../modelling/lineage/sources.ts';
import { takeLostFunctions } from '../../modelling/items/lostFunctions.ts';
import { updateAllDefinitionRefsInSlices } from '../../modelling/references/updateAllDefinitionRefs.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { joinNodes, withEdges } from '../../modelling/relationships/edges.ts';
import { describeLostValues } from '../../modelling/adapters/lostValues.ts';
import { followKeyTypes } from '../../modelling/relationships/followKeys.ts';
import { repairContainers } from '../modelFile/repairs/repairContainers.ts';
import { repairLinksOfEntity } from '../modelFile/repairs/repairFieldLinks.ts';
import { alterEntities } from './alterEntities.ts';
import { asDefinitions } from './asDefinitions.ts';
import { withIdsFromNames } from './idsFromNames.ts';
import { listNames } from './namesOfModel.ts';
import { createOwnWords } from './ownWords.ts';
import type { ChooseStrategy } from './conflicts.ts';
import { describeReplaced } from './describeReplaced.ts';
import type { AboutFile, Joining } from './joining.ts';
import { joinParts } from './joinParts.ts';
import { placeInKeyTables, withTypesOfJoinedKeys } from './keyTables.ts';
import { createSourceFinder } from './knownSources.ts';
import { createComingCheck, findHome, followMoves, listSourceContainers } from './movedObjects.ts';
import { nameParts } from './nameParts.ts';
import { noteKept, type NamedKept } from './noteKept.ts';
import {
  findOwn,
  listGoneRelationships,
  listLostObjects,
  listReturnedObjects,
  noteStatements,
} from './noteStatements.ts';
import { withoutIndexesOfViews } from './indexesOfViews.ts';
import { asModel } from './openReferences.ts';
import {
  adaptToModel,
  gatherInContainer,
  addContainer,
  keepInDatabase,
  keepOwnSchema,
  leaveOutsideSchemas,
  nameContainerKeys,
  placeAsInFile,
  placeAsInModel,
} from './placeParts.ts';
import { renameInReadTexts } from './renameInReadTexts.ts';
import type { Destination, ModelParts } from '../reading/reader.ts';
import { areNamesWithoutCase, findDialectOf } from '../sql/dialectNames.ts';
import { readView } from '../sql/views/readView.ts';
import { updateQueriesAfterEdit } from '../sql/views/updateQueriesAfterEdit.ts';
import { withSoundShapes } from '../reading/soundParts.ts';
import { defaultNamingOptions, type NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';

export interface PartsImport {
  readonly target: TargetConfigs;
  /** The model, which must have a block of definitions. */
  readonly model: Model;
  readonly files: readonly FileParts[];
  readonly choose: ChooseStrategy;
  readonly destination?: Destination | undefined;
  /**
   * The name or the technical name of the container for all objects. It is created if the model has none of that name.
   */
  readonly container?: string | undefined;
  /** The kind of names in the files, business or technical ones, if the two are coupled. */
  readonly namesAre?: NameKind | undefined;
  /** Objects count as the same by the name that this convention shows. */
  readonly convention?: NamingConvention | undefined;
  readonly signal?: AbortSignal | undefined;
}

export interface FileParts extends AboutFile {
  readonly path: string;
  readonly sourceKind: SourceKind;
  readonly parts: ModelParts;
  /** What the model itself says in the format of the file, as it would be read. */
  readonly ownWords?: ModelParts | undefined;
  /** The container for objects that the file puts into none. When left out, they stay outside. */
  readonly containerName: string | undefined;
}

export interface ImportedModel extends NamedKept {
  /** The ids of the model's objects that have changed. */
  readonly changedIds: readonly Id[];
  readonly removedIds: ReadonlySet<Id>;
  /** Those of these that a script has dropped, and that a warning names. */
  readonly droppedIds: ReadonlySet<Id>;
  /** About values that objects of the model couldn't take. */
  readonly warnings: readonly string[];
  /**
   * What the model has and its source hasn't, or no more: tables, columns, keys. They may be planned, and are kept.
   */
  readonly keptNames: readonly string[];
  /** Fields that people had removed, and that are back: "orders.note". */
  readonly returnedNames: readonly string[];
  /** Fields that people have moved to other objects, where they stay as they are, though the source has changed them. */
  readonly missedNames: readonly string[];
  /** What people had given the model, and a file has replaced, in words. */
  readonly replaced: readonly string[];
}

/** Adds the content of files to the model, one file after the other. It pauses so that the window can draw. */
export const importParts = async (request: PartsImport): Promise<ImportedModel> => {
  const { target, choose, convention = defaultNamingOptions, signal } = request;
  const { displayName } = convention;
  const { buckets = [], isLineageEnabled } = request.model;
  const container = buckets.find(({ name, code }) => request.container && [name, code].includes(request.container));
  const mergeSource = isLineageEnabled ? renewSource(request.model, createModelSource('merged')) : undefined;
  const breathe = createBreather(signal);
  const given = request.files.map((file) => ({ ...file, parts: keepInDatabase(request.model, file.parts) }));
  const files = await inSlices(withIdsFromNames(target, request.model, given), breathe);
  const openContainerIds = new Set(container && [container.id]);
  const joining: Joining = {
    target,
    choose,
    displayName,
    ignoresCase: areNamesWithoutCase(target),
    convention,
    breathe,
    mergeSourceId: mergeSource?.id,
    source: unknownSource,
    idMap: {},
    openContainerIds,
    sharedIds: new Set(),
    changed: new Map(),
    removedIds: new Set(),
    droppedIds: new Set(),
    untoldIds: new Set(),
    isComing: createComingCheck(
      request,
      files.map(({ parts }) => parts),
      request.container !== undefined,
    ),
    warnings: [],
    replaced: [],
    kept: [],
    returnedNames: [],
    missedNames: [],
    returnedIds: new Set(),
    awayIds: new Set(),
  };
  const containerName = container ? getObjectName(container, displayName) : request.container;

  let { model } = request;
  const joinedParts: ModelParts[] = [];
  const getSource = createSources(request.model);
  const knownSources = createSourceFinder(request.model);
  const wholeSources = new Set<string>();
  let firstSource: string | undefined;
  for (const file of files) {
    const source = isLineageEnabled ? getSource(file) : undefined;
    const sound = withSoundShapes(file.parts, (warning) => void joining.warnings.push(warning));
    const sized = fitUnsized(target, sound);
    const adapted = withoutIndexesOfViews({ target, model }, await adaptToModel({ target, model }, sized, breathe));
    const { dbVersion } = model;
    const lost = describeLostValues(asModel(model, sized), { ...asModel(model, adapted), dbVersion });
    if (lost) joining.warnings.push(lost);
    const naming = { target, kind: request.namesAre, convention, breathe };
    const inFile = await nameParts(adapted, naming);
    const describe = (parts: ModelParts): AboutFile => ({
      ...omit(file, ['path', 'sourceKind', 'parts', 'ownWords', 'containerName']),
      ...(file.isOfDatabase && { sourceContainers: listSourceContainers(parts) }),
    });
    const countKnown = (parts: ModelParts): number =>
      knownSources.countKnown({ ...describe(parts), path: file.path, parts });
    const read = file.isOfDatabase ? keepOwnSchema({ target, model }, inFile, countKnown) : inFile;
    const told = file.ownWords && (await adaptToModel({ target, model }, fitUnsized(target, file.ownWords), breathe));
    const ownWords = told && createOwnWords({ ...joining, model }, await nameParts(told, naming), read);
    const traced = source ? await traceParts(read, source.id, breathe) : read;
    const about = describe(traced);
    const notedSource = knownSources.find({ ...about, path: file.path, parts: traced });
    firstSource ??= notedSource;
    if (file.hasAllObjects) wholeSources.add(notedSource);
    const placing = { ...request, openContainerIds, container: containerName, source: notedSource };
    const parts = sendToDestination(traced, { ...placing, joining }, file);
    joinedParts.push(parts);
    const joiningFile = { ...joining, ...about, ownWords, source: notedSource };
    const before = await alterEntities(model, parts, { ...joiningFile, kind: request.namesAre });
    const { joined: taken, opened } = await joinParts(before, parts, joiningFile);
    const merged = withoutUnused(taken, ownWords ? read.definitions?.filter(ownWords.isTypeAdded) : []);
    const inWords = renameInReadTexts(merged, {
      target,
      before,
      read: placeAsInFile(traced, inFile),
      idMap: joining.idMap,
      missedNames: joining.missedNames,
    });
    // The container that has them noted may be one of the model's, or none.
    const lacking = takeLostFunctions(inWords, { ...asModel(model, read), id: traced.buckets?.[0]?.id ?? '' }, [read]);
    const joined = await noteStatements(showReturnedColumns(lacking, joining), opened, { ...joiningFile, before });
    // A new time alone would change the model each time that a file is read.
    model = source && !isEqual(joined, model) ? withRenewedSource(joined, source) : joined;
  }

  joining.returnedNames.push(...listReturnedObjects(request.model, model));
  const isRead = createComingCheck({ target, model }, joinedParts, request.container !== undefined);
  // Tables come before columns and keys.
  const lostObjects = listLostObjects(request.model, { files, wholeSources, isRead }, joining);
  // A column that people have moved is only gone from the table where it was.
  const met = new Set(Object.values(joining.idMap));
  const kept = [...lostObjects, ...joining.kept].filter(({ id }) => id === undefined || !met.has(id));
  const isMerged = [...joining.changed].some(([id, how]) => how === 'merge' && !indexById(model.buckets).has(id));
  if (mergeSource && isMerged) model = withRenewedSource(model, mergeSource);
  model = await completeModel(model, { target, before: request.model, breathe });
  // What the files say of a column stays, also where it doesn't fit a key that is another one now.
  const read = new Set([...collectIds(joinedParts)].map((id) => joining.idMap[id] ?? id));
  const isSaid = ({ childField }: RelationshipRecord): boolean =>
    getFieldPaths(childField).some((path) => read.has(path.at(-1) ?? ''));
  const said = { ...model, relationships: model.relationships?.filter(isSaid) ?? [] };
  ({ model } = followKeyTypes({ target, model }, request.model, said));
  if (hasOtherNames(model, joinedParts, joining.idMap)) model = updateReferenceNames(model);

  const { changed, removedIds, droppedIds, warnings, returnedNames, missedNames } = joining;
  const names = shortenList(listGoneRelationships(request.model, model, joining)).join(', ');
  if (names) warnings.push(getTargetText(target, 'IMPORT___REMOVED', { names }));
  // References and the queries of views have got the names of the model since they were joined.
  const replaced = joining.replaced.flatMap(({ merged, ...rest }) =>
    describeReplaced({ target, model }, { ...rest, merged: findOwn(model, merged.id, joining) ?? merged }),
  );
  if (hasNewNotes(model, request.model)) model = withLastReading(model, new Date().toISOString());
  const noted = noteKept(noteDialect(model, request), kept, {
    ...joining,
    before: request.model,
    source: firstSource ?? unknownSource,
  });
  return {
    ...noted,
    keptNames: kept.map(({ name }) => name),
    changedIds: [...changed.keys()],
    removedIds,
    droppedIds,
    warnings,
    returnedNames,
    missedNames,
    replaced,
  };
};

/** Notes the dialect of a dump that has most of the model, so that nobody takes a script in another one for it. */
const noteDialect = (model: Model, { target, files }: Pick<PartsImport, 'target' | 'files'>): Model => {
  const most = listEntitiesAndViews(model).length / 2;
  const dump = files.findLast(({ dialect, isWritten }) => dialect && !isWritten);
  if (!dump || !getWrittenDialect(target) || listEntitiesAndViews(dump.parts).length < most) return model;
  return withNote(model, 'dialect', dump.dialect === findDialectOf(target)?.key ? undefined : dump.dialect);
};

/** The queries of views have lost the columns that people had removed from tables. What is back there is back here. */
const showReturnedColumns = (model: Model, joining: Joining, shownIds: ReadonlySet<Id> = new Set()): Model => {
  const { target, idMap, returnedIds } = joining;
  if (returnedIds.size === 0 || !model.views) return model;
  const returned = new Set([...returnedIds].map((id) => idMap[id] ?? id));
  const withoutReturned = (view: View): View => {
    if (shownIds.has(view.id) || !view.properties?.some(({ id }) => returned.has(id))) return view;
    const given = new Set(readView(model, view)?.fields);
    const isMissed = (field: Field): boolean => returned.has(field.id) && !given.has(field);
    return { ...view, properties: without(view.properties, isMissed) };
  };
  const views = mapList(model.views, withoutReturned);
  const shown = updateQueriesAfterEdit({ target, model, before: { ...model, views } });
  const isChanged = ({ id, selectStatement }: View): boolean =>
    selectStatement !== indexById(model.views).get(id)?.selectStatement;
  const changed = shown.views?.filter(isChanged).map(({ id }) => id) ?? [];
  // Other views may read these.
  return changed.length > 0 ? showReturnedColumns(shown, joining, new Set([...shownIds, ...changed])) : shown;
};

/** The model without those of the types that no field refers to: tables beside the model's own keep the types of theirs. */
const withoutUnused = (model: Model, types: readonly Definition[] = []): Model => {
  if (types.length === 0 || !model.definitions?.properties) return model;
  const { properties } = model.definitions;
  const isOfThese = ({ id }: Definition): boolean => indexById(types).has(id);
  const others = without(properties, isOfThese);
  const used = new Set([...(model.collections ?? []), ...others].flatMap(listFields).map(({ ref }) => ref));
  const left = without(properties, (type) => isOfThese(type) && !used.has(type.id));
  return { ...model, definitions: { ...model.definitions, properties: left } };
};

/** Updates what items repeat of each other, and marks names that the target refuses. */
const completeModel = async (
  joined: Model,
  { target, before, breathe }: Pick<Joining, 'target' | 'breathe'> & { readonly before: Model },
): Promise<Model> => {
  await breathe();
  const whole = withEdges({ target, model: joinNodes({ target, model: repairContainers(joined) }) });
  const typed = withTypesOfJoinedKeys({ target, before }, whole);
  const model = mapFields(keepLengthsOfKeys({ target, before }, fitToKeys({ target, before }, typed)), withoutMarks);
  await breathe();
  const untouched = new Set<TreeItem>(listEntitiesAndViews(before));
  const checkFields = <Owner extends TreeItem>(owner: Owner): Owner =>
    untouched.has(owner) ? owner : checkNamesBelow(target, model, owner);
  const complete = (entity: Entity): Entity => repairLinksOfEntity(model, checkFields(entity));
  const completed: Model = {
    ...model,
    collections: await mapBreathing(model.collections, complete, breathe),
    ...(model.views && { views: await mapBreathing(model.views, checkFields, breathe) }),
  };
  const linked = await inSlices(updateAllDefinitionRefsInSlices(completed), breathe);
  return inSlices(checkNamesOfObjectsInSlices(target, linked), breathe);
};

/** The marks were only needed for the merge. */
const withoutMarks = (field: Field): Field => omit(field, ['_fallbackType', '_hasNoSize']);

/** Creates one source for everything that comes from the same place, such as the subjects of a registry. */
const createSources = (model: Model) => {
  const known = new Map<string, ReturnType<typeof createModelSource>>();
  return ({ sourceKind, path }: FileParts) => {
    const key = `${sourceKind} ${path}`;
    if (!known.has(key)) known.set(key, renewSource(model, createModelSource(sourceKind, path)));
    return known.get(key);
  };
};

const traceParts = async (parts: ModelParts, sourceId: Id, breathe: Breathe): Promise<ModelParts> => {
  const complete = (field: Field): Field => nameSource(field, sourceId);
  const trace = <Item extends TreeItem>(entity: Item): Item =>
    extendEntityWithSource(entity, {
      sourceId,
      entity,
      container: indexById(parts.buckets).get(String(entity.bucketId)),
    });
  const traceDefinition = (definition: Definition): Definition =>
    parts.isTraced ? complete(mapFieldsBelow(definition, complete)) : extendFieldWithSource(definition, { sourceId });

  return {
    ...parts,
    collections: await mapBreathing(
      parts.collections,
      (entity) => (parts.isTraced ? mapFieldsBelow(entity, complete) : trace(entity)),
      breathe,
    ),
    views: parts.views?.map(trace),
    graphConnections: parts.graphConnections?.map(trace),
    definitions: parts.definitions?.map(traceDefinition),
  };
};

const sendToDestination = (
  read: ModelParts,
  request: PartsImport & Pick<Joining, 'openContainerIds' | 'source'> & { readonly joining: Joining },
  { containerName }: FileParts,
): ModelParts => {
  const { target, model, destination, container } = request;
  if (destination === 'model_definition') return asDefinitions(target, model, read);

  const { parts, owners } = placeInKeyTables(
    container ? withinContainer(model, container) : model,
    read,
    request.joining,
  );
  if (container) return nameContainerKeys(request, gatherInContainer(target, parts, container));
  const outside = leaveOutsideSchemas(model, parts, (schema) => findHome({ target, model }, schema) !== undefined);
  const moved = followMoves(model, outside.parts, request);
  const placed = placeAsInModel({ target, model }, moved.parts, {
    ...request,
    containerName,
    owners,
  });
  const outsideIds = new Set([placed, outside, moved].flatMap((each) => [...each.outsideIds]));
  return nameContainerKeys(
    request,
    containerName === undefined ? placed.parts : addContainer({ ...placed, outsideIds }, containerName, request),
  );
};

const withinContainer = (model: Model, name: string): Model => {
  const container = model.buckets?.find((each) => listNames(each).includes(name));
  return { ...model, collections: model.collections?.filter(({ bucketId }) => bucketId && bucketId === container?.id) };
};

/**
 * Whether references need new texts: these contain names, which differ where an object was renamed or moved to a
 * folder.
 */
const hasOtherNames = (model: Model, all: readonly ModelParts[], idMap: IdMap): boolean => {
  const listNamed = ({ collections = [], definitions = [] }: ModelParts): readonly TreeItem[] => [
    ...collections,
    ...collections.flatMap((entity) => entity.definitions?.properties ?? []),
    ...definitions,
  ];
  const { collections, definitions } = model;
  const joined = indexById(listNamed({ collections, definitions: definitions?.properties }));
  const isOther = (read: TreeItem): boolean => {
    const own = joined.get(idMap[read.id] ?? read.id);
    return !own || getObjectName(own, 'technical') !== getObjectName(read, 'technical');
  };
  return all.some((parts) => parts.altered?.length || listNamed(parts).some(isOther));
};
