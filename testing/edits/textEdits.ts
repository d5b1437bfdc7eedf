/*
 * Edits that put the texts of a model to the test against the names they use: one writes an
 * expression or filter naming a field, the others describe a field, swap it for a namesake, or
 * hand out a name already taken. Each exported function makes its random choices when called, from
 * the model in its `Chance`, and returns a thunk for later. Thunks from `replaceModel` and
 * `addRow` dispatch a whole model built on that snapshot, so they belong on a store that still
 * holds it. `isNamed` and `hasOwnPath` limit written texts to fields whose names are unambiguous.
 */
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import { quoteName } from '../../formats/couchbase/writeIndexes.ts';
import { hasPipelines } from '../../formats/mongoDb/pipeline/updateView.ts';
import { quoteLike } from '../../formats/sql/writing/expressions.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getDocumentPath, isMember } from '../../modelling/keys/documentPaths.ts';
import { getNameInTexts } from '../../modelling/names/namesInTexts.ts';
import { changeField, getChildren } from '../../modelling/edits/fieldTree.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { changePipeline } from '../../ui/editing/entities/changeViewSource.ts';
import { addField } from '../../ui/editing/fields/addFields.ts';
import { changeFieldBusinessName } from '../../ui/editing/fields/fieldNames.ts';
import { removeFields } from '../../ui/editing/fields/removeFields.ts';
import { changeItemProperty } from '../../ui/editing/items/changeItemProperty.ts';
import { renameItem } from '../../ui/editing/names/renameItem.ts';
import { modelReplaced } from '../../ui/store/mainModel.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { type Chance, NothingToPick } from './chance.ts';

/** Writes a check, a filter, a computed column or a query that names a field. `namedInTexts.ts` finds it again. */
export const writeText = (chance: Chance): Thunk => {
  const { target, model, pick } = chance;
  const entity = pick(model.collections?.filter((each) => !isReference(each)));
  // Paths start with the id of the entity. Fields below its own definitions are left out.
  const own = chance.fields.filter(({ path }) => path[0] === entity.id && path[1] !== entity.definitions?.id);
  const isSql = getWrittenDialect(target) !== undefined;
  // SQL takes only direct columns, whose path is entity and field, because just the first name is
  // written below.
  const { path } = pick(
    own.filter(
      (each) => isNamed(model, each.path) && hasOwnPath(model, each.path) && (!isSql || each.path.length === 2),
    ),
  );
  const names = getDocumentPath(model, path)?.names ?? [];
  // A filter takes it for an operator, and items of lists have no name.
  if (names.length === 0 || names.some((name) => name.startsWith('$'))) throw new NothingToPick();
  // The field is compared with its own id, so the text itself records which field was meant,
  // whatever the name becomes. A field `f7` at `address.city` gives {"address.city":{"$ne":"f7"}}.
  const [id = ''] = path.slice(-1);
  const text = isSql
    ? `${quoteLike('', names[0] ?? '')} <> '${id}'`
    : JSON.stringify({ [names.join('.')]: { $ne: id } });
  // The kinds of target are tried in order: SQL, then Couchbase with a container, then those with
  // pipelines. Any other ends in `NothingToPick`.
  if (isSql) {
    const [list, keyword] = pick([
      ['chkConstr', 'constrExpression'],
      ['Indxs', 'indxFilterExpression'],
      ['properties', 'expression'],
    ] as const);
    if (list === 'properties') {
      // The expression goes on another column than the one it names, so no column is computed from
      // itself. This needs a second column that is no reference.
      const others = own.filter((each) => each.path.length === 2 && each.path[1] !== id);
      const { path: other } = pick(others.filter((each) => !isReference(getItemByPath(model, each.path)!)));
      return replaceModel(changeField(model, other, (field) => ({ ...field, expression: text })));
    }
    return addRow(model, entity.id, list, { [keyword]: text, ...(list === 'Indxs' && { indxKey: [{ keyId: id }] }) });
  }
  // Here indexes belong to the container, not to the entity, so the row is added under `buckets`.
  // Names are quoted one by one before joining, which keeps the dots between them as steps of the
  // path.
  const container = indexById(model.buckets).get(entity.bucketId ?? '');
  if (target.target.link === 'COUCHBASE' && container) {
    const whereClause = `${names.map(quoteName).join('.')} <> "${id}"`;
    const row = { id: getNewGuid(), indxType: 'Secondary', whereClause };
    const changed = { ...container, indexes: [...listRows(container.indexes), row] };
    return replaceModel({ ...model, buckets: changeById(model.buckets ?? [], container.id, () => changed) });
  }
  if (!hasPipelines(target)) throw new NothingToPick();

  const views = model.views?.filter(({ viewOn }) => viewOn === entity.id) ?? [];
  // `undefined` stands for writing a partial index instead. It is the sole choice without views,
  // and one of three with two views.
  const view = pick([undefined, ...views.filter((each) => !isReference(each))]);
  if (!view) {
    const key = [{ keyId: id, type: 'ascending' }];
    return addRow(model, entity.id, 'indexes', { name: `by ${id}`, key, partialFilterExpression: text });
  }
  // The text is JSON already, so it goes in unquoted as an object.
  const pipeline = `[{"$match":${text}}]`;
  return changePipeline({ selected: { category: 'view', path: [view.id] }, fieldKeyword: 'pipeline', value: pipeline });
};

/** Writes about a field where the pane does: a reference has words of its own, beside those of its definition. */
export const describeField = ({ model, pick, fields }: Chance): Thunk => {
  const { path } = pick(fields);
  // Looked up at the same path that is selected below, so that the keyword fits the item that
  // receives it.
  const item = getItemByPath(model, getReferenceRootPath(model, path));
  return changeItemProperty({
    selected: { category: 'field', path: getReferenceRootPath(model, path) },
    fieldKeyword: item && isReference(item) ? 'refDescription' : 'description',
    value: pick(['open or paid', 'as we say it']),
  });
};

/** Deletes a field, and adds another one of its name: texts mean that one from then on. */
export const replaceField = ({ model, pick, fields }: Chance): Thunk => {
  const { path } = pick(fields.filter((each) => isNamed(model, each.path)));
  // Read now, since the field is gone by the time the name is given to its successor.
  const { name = '' } = getItemByPath(model, path) ?? {};
  const holder = path.slice(0, -1);
  return function replaceFieldAction(dispatch, getState) {
    // Must be read before the field is added: the new one is then recognized as the child whose id
    // is not in this set. If none appears, the renaming is skipped.
    const known = new Set(getChildren(getState().mainModel, holder).map(({ id }) => id));
    dispatch(removeFields({ paths: [path] }));
    dispatch(addField({ path: holder }));
    const added = getChildren(getState().mainModel, holder).find(({ id }) => !known.has(id));
    if (added) dispatch(changeFieldBusinessName({ path: [...holder, added.id], value: name }));
  };
};

/** Gives a field or an entity the name of a sibling, or that by which texts still call one. */
export const shareName = ({ model, pick, fields }: Chance): Thunk => {
  const chooseName = (items: readonly TreeItem[], id: Id | undefined): string => {
    const others = items.filter((each) => each.id !== id);
    // Draws first which kind of name to use, then one of the names, leaving out empty ones.
    return pick(pick([others.map(getNameInDatabase), others.map(getNameInTexts)]).filter(Boolean));
  };
  if (pick([true, false, false, false])) {
    const { id, bucketId } = pick(model.collections);
    // Only entities of the same container count as siblings. Those without one are siblings of
    // each other, as `undefined` equals `undefined`.
    const value = chooseName(model.collections?.filter((each) => each.bucketId === bucketId) ?? [], id);
    return renameItem({ category: 'collection', id, fieldKeyword: 'collectionName', value });
  }
  const { path } = pick(fields.filter((each) => isMember(getItemByPath(model, each.path)!)));
  const value = chooseName(getChildren(model, path.slice(0, -1)).filter(isMember), path.at(-1));
  return changeFieldBusinessName({ path, value });
};

/**
 * Holds only if the database and the texts call the field by one name, made of letters, digits,
 * underscores and spaces.
 */
const isNamed = (model: Model, path: IdPath): boolean => {
  const item = getItemByPath(model, path);
  const holder = getItemByPath(model, path.slice(0, -1));
  // The definition behind a reference has a name of its own, which no document has.
  if (!holder || isReference(holder)) return false;
  // The siblings include the field itself, so a count of one is its own. Another field called
  // `total` in either way makes two, and `total` is refused.
  const { properties: siblings = [] } = holder;
  const name = item && getNameInDatabase(item);
  // What stands twice may mean either, and a pattern is no name.
  return (
    Boolean(name && /^[\w ]+$/.test(name)) &&
    item !== undefined &&
    !item.isPatternField &&
    getNameInTexts(item) === name &&
    siblings.filter((each) => [getNameInDatabase(each), getNameInTexts(each)].includes(name!)).length < 2
  );
};

/** Whether no field above shares its name: texts may still call it otherwise then. */
const hasOwnPath = (model: Model, path: IdPath): boolean =>
  path.slice(2).every((_, place) => {
    // Runs through the ancestors between the entity and the field: for a path of four ids, the
    // first two and then the first three. A direct field has none and passes; the field itself is
    // left to `isNamed`.
    const above = path.slice(0, place + 2);
    const item = getItemByPath(model, above);
    // Ancestors that are missing, are no members or sit right below a reference are not held to
    // the rule.
    return !item || !isMember(item) || isReference(getItemByPath(model, above.slice(0, -1))!) || isNamed(model, above);
  });

const replaceModel = (model: Model): Thunk =>
  function writeExpressionAction(dispatch) {
    dispatch(modelReplaced({ model }));
  };

/**
 * The row is added to the captured model, not to the current state, so a second dispatch yields
 * one row with a new id rather than two rows.
 */
const addRow = (model: Model, id: Id, list: string, row: object): Thunk =>
  function addTextAction(dispatch) {
    const collections = changeById(model.collections ?? [], id, (entity) => ({
      ...entity,
      [list]: [...listRows(getProperty(entity, list)), { id: getNewGuid(), ...row }],
    }));
    dispatch(modelReplaced({ model: { ...model, collections } }));
  };
