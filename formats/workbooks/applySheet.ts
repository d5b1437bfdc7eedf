/*
 * Applies the rows of one sheet to the model and returns the changed model, with a separate path
 * for each kind of sheet. Changes build on the model that earlier sheets left, so the order of
 * sheets matters. Most paths are generators that yield after each object, which lets the caller
 * spread the work. Problems don't stop them: they collect as faults and warnings in the shared
 * state. Unchanged objects and lists keep their identity, by which later steps recognise that
 * nothing has happened.
 */
import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definitions, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById, type ItemIndex } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { describeLostValues } from '../../modelling/adapters/lostValues.ts';
import { adaptToValue } from '../../modelling/adapters/propertyAdapters.ts';
import { withNamedKey } from '../../modelling/convert/containerKeys.ts';
import { listMovesInside, replaceMovedPaths } from '../../modelling/edits/replaceMovedPaths.ts';
import { changeShownItem } from '../../modelling/edits/shownItems.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getNewContainer, getNewEntity, getEmptyDefinitions, getView } from '../../modelling/items/newEntities.ts';
import { getRelationship } from '../../modelling/items/newRelationships.ts';
import { generateReferenceDiff } from '../../modelling/references/generateDiff.ts';
import { withEdges } from '../../modelling/relationships/edges.ts';
import { hasRelationshipLevels } from '../../modelling/relationships/rules.ts';
import { getShownContent } from '../importing/derivedEntities.ts';
import { applyCells, explainMissing, findObject, noName, withNotesOfRow, type Applying } from './applying.ts';
import { applyDiagramViews } from './applyDiagramViews.ts';
import { applyFieldRows } from './applyFields.ts';
import { getAllColumns } from './columns.ts';
import { moveFieldsFromOthers, moveFields } from './moveRows.ts';
import { listOwners } from './owners.ts';
import { placeEntities } from './placeEntities.ts';
import type { ReadCell, ReadRow, SheetReader } from './readRows.ts';
import { getSheetNames } from './sheetNames.ts';
import { getFieldOwners, relationshipEnds, writeRow, type WorkbookSource } from './rows.ts';

export interface SheetStep {
  readonly applying: Applying;
  /** The model with the changes of all earlier sheets. */
  readonly model: Model;
  readonly reader: SheetReader;
  readonly rows: readonly ReadRow[];
}

/** Applies the rows of a sheet to the model. Returns the same model if they change nothing. */
export function* applySheet(step: SheetStep): Sliced<Model> {
  const { model, reader } = step;
  // Runs for all sheets, before any of their rows are applied.
  warnOfIgnored(step);
  switch (reader.sheet) {
    case 'model':
      return applyModelRow(step);
    case 'containers':
      return withChanges<Model>(model, { buckets: yield* applyObjects(step, model.buckets ?? [], createContainer) });
    case 'entities':
      // The entities are complete, including new ones, before placeEntities receives them.
      return yield* placeEntities(step, yield* applyObjects(step, model.collections ?? [], createEntity));
    case 'views':
      return withChanges<Model>(model, { views: yield* applyObjects(step, model.views ?? [], createView) });
    case 'relationships':
      return yield* applyRelationships(step);
    case 'entityAttributes':
    case 'viewAttributes':
    case 'relationshipAttributes':
      return yield* applyFieldsOfObjects(step);
    case 'definitions':
      return yield* applyDefinitions(step);
    case 'diagramViews':
      return withChanges<Model>(model, { diagramViews: applyDiagramViews(step) });
  }
}

const warnOfIgnored = ({ applying: { target, warnings }, reader, rows }: SheetStep): void => {
  const message = getTargetText(target, 'WORKBOOKS___OF_RELATIONSHIP', { sheet: getSheetNames(target).relationships });
  for (const row of rows) for (const cell of row.ignored) warnings.push({ place: reader.locate(row, cell), message });
};

/** Some of the model's properties affect all items. */
const applyModelRow = (step: SheetStep): Model => {
  const { applying, model } = step;
  // The first row that belongs to the model counts, and any others are passed over.
  const row = step.rows.find(({ existing }) => existing);
  if (!row || row.changes.length === 0) return model;

  const changed = applyCells(step, model, row);
  // All cells are applied first, and then the model is adapted to one changed property after
  // another. Each step starts from the result of the previous one, so a warning about lost values
  // points to the cell that caused the loss.
  return row.changes.reduce<Model>((before, change) => {
    const { keyword: fieldKeyword } = change.column;
    // Reads the value from the changed model, since the cell holds it as it was typed.
    const value = getProperty(changed, fieldKeyword);
    const adapted = adaptToValue({ target: applying.target, model: before }, { fieldKeyword, value });
    const message = describeLostValues(before, adapted);
    if (message) applying.warnings.push({ place: step.reader.locate(row, change), message });
    return adapted;
  }, changed);
};

/**
 * A typed row gets the defaults of the target. A row that comes with an id starts from a bare
 * object, so that no default mixes with the values it brings.
 */
type Create<Item> = (given: {
  readonly target: TargetConfigs;
  readonly id: Id;
  readonly name: string;
  /** Whether a person has typed the row. All other objects come with all of their values. */
  readonly isNew: boolean;
}) => Item;

const createContainer: Create<Container> = ({ target, id, name, isNew }) =>
  isNew ? { ...withNamedKey(target, getNewContainer({ target, id })), name } : { id, name, collectionIds: [] };

const createEntity: Create<Entity> = ({ target, id, name, isNew }) =>
  isNew
    ? { ...getNewEntity({ target, id }), collectionName: name }
    : { id, type: 'object', collectionName: name, properties: [], definitions: getEmptyDefinitions() };

const createView: Create<View> = ({ target, id, name, isNew }) =>
  isNew ? { ...getView({ target, id }), name } : { id, name, viewOn: '', pipeline: '', properties: [] };

const createRelationship: Create<RelationshipRecord> = ({ target, id, name, isNew }) =>
  isNew ? getRelationship({ target, data: { id, name } }) : { id, name, parentField: [], childField: [] };

/**
 * Changes existing items in place and appends new ones in the order of their rows. An item without
 * a row stays, so deleting a row here doesn't delete its object.
 */
function* applyObjects<Item extends TreeItem>(
  step: SheetStep,
  items: readonly Item[],
  create: Create<Item>,
): Sliced<readonly Item[]> {
  const { applying, model, reader, rows } = step;
  const changed = new Map(
    rows.flatMap((row) => (row.existing && row.changes.length > 0 ? [[row.existing.item.id, row] as const] : [])),
  );
  const results: Item[] = [];
  for (const item of items) {
    const row = changed.get(item.id);
    // An item may show content that it doesn't store itself, so the cells are applied to what is
    // shown.
    results.push(row ? (changeShownItem(model, item, (shown) => applyCells(step, shown, row)) as Item) : item);
    yield;
  }
  for (const row of rows) {
    const { existing, newId, id, name } = row;
    if (existing) continue;
    // The item is still created without a name, so the remaining cells of the row are checked as
    // well.
    if (!name) applying.faults.push({ place: reader.locate(row), message: noName(applying) });
    // A prepared newId is preferred to a fresh one, so that other rows can already refer to the
    // object by it.
    const item = create({ target: applying.target, id: newId ?? getNewGuid(), name, isNew: id === undefined });
    const made = withNotesOfRow(applying, applyCells(step, item, row), row);
    // A copied row has the ids of the original's keys and indexes.
    const isCopy = id === undefined && reader.sheet !== 'relationships';
    // The id of the object itself is handed over, since it has just been assigned and must not
    // change again.
    results.push(isCopy ? renewIds(made, { id: made.id }).item : made);
    yield;
  }
  // Returning the given list tells callers that nothing has changed.
  return changed.size === 0 && results.length === items.length ? items : results;
}

/** In targets where some relationships join entities as a whole, a new one needs a mark for that, and may have data. */
function* applyRelationships(given: SheetStep): Sliced<Model> {
  const { applying, model } = given;
  const { target } = applying;
  // Rows without an end drop out first, so nothing is added to them, and the two reports below
  // don't see them.
  const rows = given.rows.filter((row) => !isWithoutEnd(given, row)).map((row) => withFieldsAtEnds(given, row));
  const step = { ...given, rows };
  const relationships = yield* applyObjects(step, model.relationships ?? [], createRelationship);
  const known = indexById(model.relationships);
  reportMissingEnds(step, indexById(relationships));
  reportUnequalEnds(step, indexById(relationships));
  if (!hasRelationshipLevels(target)) return withChanges<Model>(model, { relationships });

  // Relationships that the model already had, or that bring a level, stay as they are. A new one
  // gets "field" if at least one end lists fields, and otherwise "entity".
  const levelled = mapList(relationships, (each): RelationshipRecord => {
    const hasFields = [each.parentField, each.childField].some((end) => getFieldPaths(end).length > 0);
    return known.has(each.id) || each.level ? each : { ...each, level: hasFields ? 'field' : 'entity' };
  });
  return withEdges({ target, model: withChanges<Model>(model, { relationships: levelled }) });
}

/**
 * If a person changes the entity at an end, the fields in the cell beside it count as those of the new one, even if the
 * cell hasn't changed.
 */
const withFieldsAtEnds = ({ applying, reader }: SheetStep, row: ReadRow): ReadRow => {
  const { existing, changes } = row;
  const { target, before: model } = applying;
  // Uses the model from before the import, because the cell is to be rebuilt as it stood when the
  // person left it alone.
  const source: WorkbookSource = { target, model, fullPathTechnicalNames: false, resolvedDefinitions: false };
  const findChange = (keyword = '') => changes.find(({ column }) => column.keyword === keyword);
  const meant = (getAllColumns(target).get('relationships') ?? []).flatMap((column): readonly ReadCell[] => {
    const entity = findChange(relationshipEnds[column.keyword]);
    // Applies to existing rows whose entity at this end has changed while the fields beside it
    // haven't. If the parent changes from one entity to another and the cell still says "id", that
    // "id" is added as a change and so read again for the new parent.
    if (!existing || !entity || findChange(column.keyword)) return [];
    const [cell = null] = writeRow(source, [column], existing);
    // If the sheet lacks the column of the fields, messages point to the cell of the entity.
    return [{ column, index: reader.findColumn(column.keyword)?.index ?? entity.index, cell }];
  });
  return meant.length > 0 ? { ...row, changes: [...changes, ...meant] } : row;
};

/** Whether an end of the relationship is missing, since a workbook of some objects contains all relationships. */
const isWithoutEnd = ({ applying, model, reader }: SheetStep, row: ReadRow): boolean => {
  // Rows of known relationships and rows that a person has touched are never left out. Their
  // missing ends are reported as faults instead.
  if (row.existing || !row.isAsWritten) return false;
  // Looks in the model of this step, so entities that earlier sheets have added are found.
  const isMissing = row.changes.some(
    ({ column, cell }) =>
      endKeywords.has(column.keyword) && !findObject({ applying, model }, ['collections'], String(cell).trim()),
  );
  const message = getTargetText(applying.target, 'WORKBOOKS___LEFT_OUT');
  if (isMissing) applying.warnings.push({ place: reader.locate(row), message });
  return isMissing;
};

/**
 * Reports ends that a person has emptied, since a relationship needs both. One from another model stays as it was
 * there.
 */
const reportMissingEnds = ({ applying, rows, reader }: SheetStep, relationships: ItemIndex<RelationshipRecord>) => {
  for (const row of rows) {
    const relationship = relationships.get(row.existing?.item.id ?? row.newId ?? '');
    // An existing row counts if one of its end cells has changed, and a new one if it has no id,
    // that is, if a person typed it.
    const isTyped = row.existing ? row.changes.some(({ column }) => endKeywords.has(column.keyword)) : !row.id;
    if (!relationship || !isTyped) continue;
    for (const keyword of endKeywords) {
      const place = reader.locate(row, reader.findColumn(keyword));
      // A name that fits no entity may already have caused a fault in this cell. A second message
      // there would add nothing.
      const isNamed = applying.faults.some(
        (fault) => fault.place.row === row.number && fault.place.cell === place.cell,
      );
      if (!getProperty(relationship, keyword) && !isNamed)
        applying.faults.push({ place, message: getTargetText(applying.target, 'WORKBOOKS___NO_END') });
    }
  }
};

/** Reports different numbers of fields at the two ends, since they belong together one by one. */
const reportUnequalEnds = ({ applying, rows, reader }: SheetStep, relationships: ItemIndex<RelationshipRecord>) => {
  for (const row of rows) {
    const relationship = relationships.get(row.existing?.item.id ?? row.newId ?? '');
    const typed = row.changes.find(({ column }) => fieldKeywords.has(column.keyword));
    if (!relationship || !typed || row.isAsWritten) continue;
    const [parents, children] = [relationship.parentField, relationship.childField].map(
      (end) => getFieldPaths(end).length,
    );
    // An end without fields isn't compared: two fields against none pass, while two against one
    // are reported.
    if (!parents || !children || parents === children) continue;
    const message = getTargetText(applying.target, 'WORKBOOKS___UNEQUAL_ENDS', { parents, children });
    // The numbers may have differed in the other model already.
    const isBrought = row.id !== undefined && !row.existing;
    // A typed difference is a fault. One that came along with a relationship from elsewhere only
    // gives a warning.
    (isBrought ? applying.warnings : applying.faults).push({ place: reader.locate(row, typed), message });
  }
};

const fieldKeywords: ReadonlySet<string> = new Set(['parentField', 'childField']);

const endKeywords: ReadonlySet<string> = new Set(['parentCollection', 'childCollection']);

/** Groups rows by the id of the object that they belong to. A row without one is a fault. */
const groupByOwner = ({ applying, model, reader, rows }: SheetStep): ReadonlyMap<Id, readonly ReadRow[]> => {
  // Rows without an owner share the empty key. They remain in the result, but callers look groups
  // up by the ids of objects and so don't apply them.
  const groups = Map.groupBy(rows, ({ ownerId }) => ownerId ?? '');
  for (const row of groups.get('') ?? []) {
    const place = reader.locate(row, reader.findColumn('entityName') ?? reader.findColumn('entityId'));
    // A name that was given but not found gets an explanation, and a row without any name gets a
    // general message.
    applying.faults.push({
      place,
      message: row.ownerName
        ? explainMissing({ applying, model }, listOwners(reader.sheet), row.ownerName)
        : getTargetText(applying.target, 'WORKBOOKS___NO_OWNER'),
    });
  }
  return groups;
};

function* applyFieldsOfObjects(read: SheetStep): Sliced<Model> {
  const { reader } = read;
  const list =
    reader.sheet === 'viewAttributes'
      ? 'views'
      : reader.sheet === 'relationshipAttributes'
        ? 'graphConnections'
        : 'collections';
  // Must come before the grouping, since it can change both the model and the rows that the
  // following lines work on.
  const step = list === 'collections' ? moveFieldsFromOthers(read) : read;
  const { model } = step;
  const groups = groupByOwner(step);
  const items: TreeItem[] = [];
  // The items are later compared by position with the list of the model, so getFieldOwners has to
  // return them in the same order and number.
  for (const item of getFieldOwners(model, reader.sheet)) {
    const rows = groups.get(item.id);
    items.push(rows ? changeContent(step, item, (content) => applyFieldRows({ ...step, rows }, content)) : item);
    yield;
  }
  const before: readonly TreeItem[] = model[list] ?? [];
  const changed = items.flatMap((item, index) =>
    item === before[index] ? [] : [{ item, old: before[index] ?? item }],
  );
  // Moves may be waiting even if no object has changed, so they are still carried out.
  if (changed.length === 0) return moveFields(step, model);
  // The fields of a document that has become an array are in its items now.
  const moves = changed.flatMap(({ item, old }) => listMovesInside(old, item));
  // Paths that refer to moved fields are replaced first, and the fields that rows move elsewhere
  // follow on that result.
  return moveFields(step, replaceMovedPaths(step.applying.target, { ...model, [list]: items }, moves));
}

/** An entity that derives from a polyglot model stays derived: the changes become its differences. */
const changeContent = (
  { applying, model, reader, rows }: SheetStep,
  item: TreeItem,
  change: (content: TreeItem) => TreeItem,
): TreeItem => {
  // For an ordinary item, the shown content is the item itself, and the changed content can be
  // returned directly. For a derived one, it is a different object, and the changes have to be
  // turned into differences.
  const shown = getShownContent(model, item);
  const content = change(shown);
  // Relies on change returning the same object if it alters nothing. Otherwise, a derived entity
  // would get differences that nobody made.
  if (content === shown) return item;
  if (shown === item) return content;

  const onBlocked = (message: string, fieldId: Id): void => {
    // If no row belongs to the blocked field, the warning points to the first row of the sheet.
    const row = rows.find(({ ownerId, existing }) => ownerId === item.id && existing?.item.id === fieldId);
    applying.warnings.push({ place: reader.locate(row ?? { number: 1 }), message });
  };
  return generateReferenceDiff({ target: applying.target, model, reference: item, content, onBlocked });
};

function* applyDefinitions(step: SheetStep): Sliced<Model> {
  const { applying, model, reader } = step;
  // A row without the name of an owner belongs to the model's own definitions, and others to those
  // of an entity. A name that fits no entity becomes a fault in groupByOwner.
  const ofModel = step.rows.filter(({ ownerName }) => !ownerName);
  const ofEntities = step.rows.filter(({ ownerName }) => ownerName);
  // The empty block is just a starting point. It enters the model only if rows add something to
  // it.
  const block = model.definitions ?? getEmptyDefinitions();
  const definitions = ofModel.length > 0 ? applyFieldRows({ applying, model, reader, rows: ofModel }, block) : block;
  yield;
  const groups = groupByOwner({ ...step, rows: ofEntities });
  const collections: Entity[] = [];
  for (const entity of model.collections ?? []) {
    const rows = groups.get(entity.id);
    // Changes the definitions inside the content, so that changeContent can treat derived entities
    // here as it does for their fields.
    const change = (content: TreeItem): TreeItem =>
      withChanges<TreeItem>(content, {
        definitions: applyFieldRows<Definitions>(
          { applying, model, reader, rows: rows ?? [] },
          content.definitions ?? getEmptyDefinitions(),
        ),
      });
    collections.push(rows ? (changeContent(step, entity, change) as Entity) : entity);
    yield;
  }
  const isSame = collections.every((entity, index) => entity === model.collections?.[index]);
  // Sets just the parts that differ, so a sheet without changes leaves the model as it was.
  const changed = withChanges<Model>(model, {
    ...(definitions !== block && { definitions }),
    ...(!isSame && { collections }),
  });
  // Comes last because applying the rows above has collected the moves.
  return moveFields(step, changed);
}
