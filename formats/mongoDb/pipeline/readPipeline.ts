/*
 * Works out which fields a view shows from the stages of its aggregation pipeline. `readPipeline`
 * starts with the fields of the collection and passes them through the stages in order; each stage
 * reader gets the incoming fields as `shape` and returns the complete outgoing ones. Expressions
 * all go through `readExpression`, which gives either a link to a known field, told by its
 * `refIdPath`, or a computed field that keeps its expression in `pipeline`. Fields are copied and
 * never changed in place, and those that are carried over by name get new ids, because one field
 * may be shown several times.
 */
import { getDigits, printMarkedJson } from '../../../common/bson/longNumbers.ts';
import type { Field } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { isRecord, listRows, omit, ownValue, pick, recordOrEmpty, textOf } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getField } from '../../../modelling/items/newFields.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { lookupKeys } from '../../../modelling/views/mergeViewFields.ts';
import { showField } from '../../../modelling/views/shownFields.ts';
import { findByName, leadsToOne } from './lookups.ts';
import { getResultType } from './operators.ts';
import {
  findLookupDocument,
  findMember,
  getMembers,
  isArrayField,
  isExclusion,
  isFlag,
  isNested,
  type Shape,
  showMembers,
  type Stage,
  type Surroundings,
} from './shape.ts';

export interface PipelineOfView extends Surroundings {
  readonly view: View;
}

/** The fields of the documents that come out of these stages. Unknown stages are taken to leave them as they are. */
export const readPipeline = (request: PipelineOfView, stages: readonly Stage[]): Shape => {
  const { model, view } = request;
  // A view on a collection that the model doesn't have starts without fields. Later stages can
  // still add computed ones.
  const source = indexById(model.collections).has(view.viewOn ?? '') ? showMembers(model, [view.viewOn ?? '']) : [];

  return applyStages(request, source, stages);
};

const applyStages = (request: PipelineOfView, source: Shape, stages: readonly Stage[]): Shape =>
  stages
    .flatMap((stage) => Object.entries(stage))
    .reduce((shape, [name, content]) => {
      // The reader sees computed fields as links already, so what it copies refers to the result
      // of the earlier stage.
      const result = ownValue(stageReaders, name)?.({ ...request, shape: linkComputed(shape) }, content);
      // After `$project` the expressions are kept, because the last projection is where a view's
      // computed fields are defined. A stage without a reader returns the shape untouched, so an
      // expression also survives a `$limit` that follows. Results of other stages become links at
      // once: the sum of a `$group` is `$sum` from then on.
      return result && name !== '$project' ? linkComputed(result) : (result ?? shape);
    }, source);

/** Later stages see a computed field as a plain one, so it becomes a link: its expression must not run twice. */
const linkComputed = (shape: Shape, above = '$'): Shape =>
  shape.map((field) => {
    const { refIdPath, type, arrayItem, properties = [] } = field;
    if (refIdPath) return field;

    // An item has no name and shares the path of its array. In an array `all`, the prefix for the
    // item is `$all.`; without its last dot it is the path of the item, and a member `orders` gets
    // `$all.orders`.
    const path = arrayItem ? above.slice(0, -1) : above + getNameInDatabase(field);
    // An array is followed only if its single item is a document. A list such as `['$at', 1]` has
    // no paths to its items and becomes one link as a whole. A looked-up document is kept as such
    // even if none of its members is known.
    const hasMembers =
      type === 'array' ? properties.length === 1 && properties[0]?.type === 'document' : properties.length > 0;
    return hasMembers || field.isLookupRef
      ? { ...field, properties: linkComputed(properties, `${path}.`) }
      : { ...field, pipeline: path };
  });

interface Scope extends PipelineOfView {
  /** The fields of the documents that come into the stage. */
  readonly shape: Shape;
  /**
   * The keys keep one dollar sign, `$line` for `$$line`, because `findLinked` cuts off only the
   * first. So a variable can't be confused with a field called `line`.
   */
  readonly variables?: ReadonlyMap<string, Field>;
}

const stageReaders: Readonly<Record<string, (scope: Scope, content: unknown) => Shape>> = {
  $project: (scope, content) => {
    const entries = nest(recordOrEmpty(content));
    if (isExclusion(entries)) return exclude(scope, scope.shape, entries);
    // The server passes `_id` on unless it is left out, so `{ at: 1 }` is read as `{ _id: 1, at: 1
    // }`. An `_id: 0` in the stage prevents this, and documents without an `_id` get none.
    return project(
      scope,
      scope.shape,
      '_id' in entries || !findMember(scope.shape, '_id') ? entries : { _id: 1, ...entries },
    );
  },
  $addFields: (scope, content) => add(scope, scope.shape, nest(recordOrEmpty(content))),
  $set: (scope, content) => add(scope, scope.shape, nest(recordOrEmpty(content))),
  $unset: (scope, content) =>
    exclude(scope, scope.shape, nest(Object.fromEntries([content].flat().map((path) => [path, 0])))),
  $setWindowFields: (scope, content) => add(scope, scope.shape, nest(recordOrEmpty(recordOrEmpty(content)['output']))),
  $lookup: (scope, content) => putAtPath(scope, scope.shape, readLookup(scope, recordOrEmpty(content))),
  $graphLookup: (scope, content) => putAtPath(scope, scope.shape, readLookup(scope, recordOrEmpty(content), false)),
  $unwind: (scope, content) => {
    // The stage can be a plain path or a record with `path`; the default covers the plain one.
    const { path = content, includeArrayIndex: index } = recordOrEmpty(content);
    const unwound = unwind(scope, scope.shape, String(path).slice(1).split('.'));
    // The zero only gives the index field a numeric type. `applyStages` then puts a link to the
    // field in place of this constant.
    return typeof index === 'string' ? add(scope, unwound, nest({ [index]: { $literal: 0 } })) : unwound;
  },
  $group: (scope, content) => readMembers(scope, recordOrEmpty(content)),
  $count: (scope, content) => readMembers(scope, { [String(content)]: { $count: {} } }),
  $sortByCount: (scope, content) => readMembers(scope, { _id: content, count: { $count: {} } }),
  $bucket: (scope, content) => readBuckets(scope, recordOrEmpty(content)),
  $bucketAuto: (scope, content) => readBuckets(scope, recordOrEmpty(content)),
  $facet: (scope, content) =>
    Object.entries(recordOrEmpty(content)).map(([name, stages]) => {
      // Each of the pipelines in a `$facet` starts from the same incoming fields. The copies keep
      // ids apart when two of them show the same field.
      const members = applyStages(scope, scope.shape, listRows(stages)).map(asInput);
      return createArray(scope, name, [createDocument(scope, '', members)]);
    }),
  $replaceRoot: (scope, content) => readRoot(scope, recordOrEmpty(content)['newRoot']),
  $replaceWith: (scope, content) => readRoot(scope, content),
};

/** `"a.b": 1` is `a: { b: 1 }`. */
const nest = (entries: Stage): Stage => {
  const byName = Map.groupBy(Object.entries(entries), ([path]) => path.split('.')[0] ?? '');

  return Object.fromEntries(
    [...byName].map(([name, same]) => {
      // Dotted names and nested records of the same field are merged: `{ 'to.city': 1, to: { zip:
      // 1 } }` gives `to: { city: 1, zip: 1 }`. The call to `nest` below splits the next level.
      const below = same.flatMap(([path, value]) =>
        path !== name ? [[path.slice(name.length + 1), value]] : isNested(value) ? Object.entries(value) : [],
      );
      return [name, below.length > 0 ? nest(Object.fromEntries(below)) : same[0]?.[1]];
    }),
  );
};

const project = (scope: Scope, shape: Shape, entries: Stage, above = '$'): Shape =>
  Object.entries(entries).flatMap(([name, value]) => {
    const present = findMember(shape, name);
    // The order of the result is that of the entries, not of the documents. A field that isn't
    // known but asked for is kept as a link to its full path, such as `$to.lost`, so that it isn't
    // dropped from the view.
    if (isFlag(value)) return value ? (present ? asInput(present) : createUnknown(scope, name, above + name)) : [];
    if (!isNested(value)) return readExpression(scope, name, value);
    return withMembers(
      scope,
      { name, present },
      project(scope, getMembers(scope.model, present), value, `${above}${name}.`),
    );
  });

const exclude = (scope: Scope, shape: Shape, entries: Stage): Shape =>
  shape.flatMap((present) => {
    const name = getNameInDatabase(present);
    const value = ownValue(entries, name);
    // A field that isn't mentioned stays, and one with a plain value goes. A nested entry removes
    // members only, and the field itself remains.
    if (!isNested(value)) return value === undefined ? present : [];
    return withMembers(scope, { name, present }, exclude(scope, getMembers(scope.model, present), value));
  });

const add = (scope: Scope, shape: Shape, entries: Stage): Shape =>
  Object.entries(entries).reduce((fields, [name, value]) => {
    // Members are merged into what has been added so far, but expressions are read against
    // `scope.shape`, the incoming fields. In `{ a: 1, b: '$a' }`, `b` thus refers to the `a` from
    // before the stage, as on the server.
    const present = findMember(fields, name);
    const added = isNested(value)
      ? withMembers(scope, { name, present }, add(scope, getMembers(scope.model, present), value))
      : readExpression(scope, name, value);
    return put(fields, added);
  }, shape);

const put = (shape: Shape, field: Field): Shape => {
  // A field of the same name is replaced where it stands, so its position in the view doesn't
  // change; a new one goes to the end.
  const place = shape.findIndex((each) => getNameInDatabase(each) === getNameInDatabase(field));
  return place < 0 ? [...shape, field] : shape.with(place, field);
};

/** Dots in the field's name lead into documents. */
const putAtPath = (scope: Scope, shape: Shape, field: Field): Shape => {
  const [name = '', ...below] = getNameInDatabase(field).split('.');
  if (below.length === 0) return put(shape, field);

  const present = findMember(shape, name);
  const members = putAtPath(scope, getMembers(scope.model, present), { ...field, name: below.join('.') });
  return put(shape, withMembers(scope, { name, present }, members));
};

/**
 * The documents of a `$mergeObjects` are laid over each other in order, so a later member replaces
 * an earlier one of the same name. Any other root counts as a single document.
 */
const readRoot = (scope: Scope, root: unknown): Shape =>
  [recordOrEmpty(root)['$mergeObjects'] ?? root]
    .flat()
    .flatMap((document) => getMembers(scope.model, readExpression(scope, '', document)))
    .reduce(put, []);

const unwind = (scope: Scope, shape: Shape, [name = '', ...below]: readonly string[]): Shape => {
  const present = findMember(shape, name);
  if (!present) return shape;
  // The array gives way to its item, which takes over the name. A field that isn't an array stays
  // as it is, and a path that isn't known changes nothing.
  if (below.length === 0) return put(shape, rename(findItem(scope, present) ?? present, name));

  return put(shape, withMembers(scope, { name, present }, unwind(scope, getMembers(scope.model, present), below)));
};

const findItem = ({ model }: Scope, array: Field | undefined): Field | undefined => {
  const { refIdPath, properties } = array ?? {};
  // A linked array has its items in the model, found by its path, while a computed one carries
  // them itself. Only the first item is taken.
  const item = (refIdPath ? getItemByPath(model, refIdPath)?.properties : properties)?.find(
    ({ arrayItem }) => arrayItem,
  );
  return item && refIdPath ? showField(model, item, { refIdPath: [...refIdPath, item.id], name: '' }) : item;
};

/** The documents of another collection of the view's database, as an array. */
const readLookup = (scope: Scope, lookup: Stage, isPlain = true): Field => {
  const { model, view } = scope;
  const from = findByName([model.collections], String(lookup['from']), view.bucketId);
  const stages = listRows(lookup['pipeline']);
  const members = readPipeline({ ...scope, view: { ...view, viewOn: from?.id ?? '' } }, stages);
  const stage = pick(lookup, ['from', 'localField', 'foreignField', 'as']);
  // Both keys are looked up in the fields of their collections, not in the current shape. A
  // `localField` that an earlier stage has computed may therefore have no path, and the path is
  // then left out.
  const findPath = (entityId: string | undefined, name: unknown) =>
    findLinked({ ...scope, shape: showMembers(model, [entityId ?? '']) }, `$${String(name)}`)?.refIdPath;
  const localFieldPath = findPath(view.viewOn, stage['localField']);
  const foreignFieldPath = findPath(from?.id, stage['foreignField']);
  const paths = { ...(localFieldPath && { localFieldPath }), ...(foreignFieldPath && { foreignFieldPath }) };

  // Only a `$lookup` gets the marks and the stage. For a `$graphLookup` the array of documents is
  // all that is returned.
  return createArray(scope, textOf(lookup['as']) ?? '', [
    { ...createDocument(scope, '', members), ...(isPlain && { isLookupRef: true, stage, ...paths }) },
  ]);
};

export const createLookup = (request: PipelineOfView, lookup: Stage): Field =>
  readLookup({ ...request, shape: [] }, lookup);

const readBuckets = (scope: Scope, { groupBy, output = { count: { $sum: 1 } } }: Stage): Shape =>
  readMembers(scope, { _id: groupBy, ...recordOrEmpty(output) });

const readMembers = (scope: Scope, entries: Stage): Shape =>
  Object.entries(entries).map(([name, value]) => readExpression(scope, name, value));

/** A field that doesn't come from the collection keeps its expression, as `pipeline`. */
const readExpression = (scope: Scope, name: string, value: unknown): Field => {
  // Text from which `getDigits` gets digits is a number, not a constant text or a link, and goes
  // on to the `$literal` below.
  if (typeof value === 'string' && getDigits(value) === undefined) {
    const linked = value.startsWith('$') ? findLinked(scope, value) : undefined;
    // Without this form, an empty text would count as no expression, and one that begins with a brace as operators.
    const isMistakable = value === '' || value.trimStart().startsWith('{');
    if (linked) return rename(linked, name);
    return createUnknown(scope, name, isMistakable ? JSON.stringify({ $literal: value }) : value);
  }
  if (Array.isArray(value))
    return createArray(
      scope,
      name,
      value.map((item) => readExpression(scope, '', item)),
    );
  if (isNested(value)) return createDocument(scope, name, readMembers(scope, value));

  // These two forms have to be tried before the general case, which would turn them into computed
  // fields without a link to the collection.
  const taken = readMap(scope, name, recordOrEmpty(recordOrEmpty(value)['$map'])) ?? readOnlyOne(scope, name, value);
  if (taken) return taken;

  const expression = isRecord(value) ? value : { $literal: value };
  const type = getResultType(expression, (operand) => readExpression(scope, '', operand), scope.model);
  return { ...getField({ target: scope.target, type, data: { name } }), name, pipeline: printMarkedJson(expression) };
};

const findLinked = (scope: Scope, link: string): Field | undefined => {
  const [first = '', ...names] = link.slice(1).split('.');
  const isRoot = first === '$ROOT' || first === '$CURRENT';
  const start = isRoot
    ? createDocument(scope, '', scope.shape)
    : (scope.variables?.get(first) ?? findMember(scope.shape, first));

  // Goes down one name at a time. As soon as a member isn't found, the result is `undefined`, and
  // the caller treats the link as unknown.
  return names.reduce((field, name) => findMember(getMembers(scope.model, field), name), start);
};

/** The value in the only document that a lookup finds. */
const readOnlyOne = (scope: Scope, name: string, value: unknown): Field | undefined => {
  const [link, place, ...others] = [recordOrEmpty(value)['$arrayElemAt']].flat();
  // Only the first place counts: `{ $arrayElemAt: ['$buyer.name', 0] }` is a link to the name if
  // the lookup finds one buyer at most. Otherwise it remains an expression.
  if (typeof link !== 'string' || place !== 0 || others.length > 0) return undefined;

  const linked = leadsToOne(scope.model, scope.shape, link.slice(1).split('.')) ? findLinked(scope, link) : undefined;
  return linked?.refIdPath && rename(linked, name);
};

/** A `$map` that only gives the fields of an array's documents other names. */
const readMap = (scope: Scope, name: string, { input, as = 'this', in: members }: Stage): Field | undefined => {
  const present = typeof input === 'string' ? findLinked(scope, input) : undefined;
  const item = findItem(scope, present);
  if (!item || !isNested(members)) return undefined;

  // Within `in`, the variable stands for one item, so `$$line.price` is found as the member
  // `price` of that item. Variables of an outer `$map` stay in reach.
  const variables = new Map([...(scope.variables ?? []), [`$${String(as)}`, item]]);
  const fields = readMembers({ ...scope, variables }, members);
  // The `$map` is written again with a variable called "item". Expressions that use this one's name would break.
  const usesVariable = ({ pipeline, properties = [] }: Field): boolean =>
    (as !== 'item' && textOf(pipeline)?.includes(`$$${String(as)}`)) || properties.some(usesVariable);
  return fields.some(usesVariable) ? undefined : withMembers(scope, { name, present }, fields);
};

/** A document, or an array of documents if the field is an array where it comes in. */
const withMembers = (
  scope: Scope,
  { name, present }: { readonly name: string; readonly present: Field | undefined },
  members: Shape,
): Field => {
  const lookup = present && findLookupDocument(present);
  // The marks of a lookup are carried over, so the document is still known as looked up when only
  // some of its members are shown.
  const document = { ...createDocument(scope, name, members), ...(lookup && pick(lookup, lookupKeys)) };

  return isArrayField(scope.model, present) ? createArray(scope, name, [document]) : document;
};

const createDocument = ({ target }: Scope, name: string, properties: Shape): Field => ({
  ...getField({ target, type: 'document' }),
  name,
  properties,
});

const createArray = ({ target }: Scope, name: string, items: Shape): Field => ({
  ...getField({ target, type: 'array' }),
  name,
  properties: items.map((item) => ({ ...omit(item, ['name', 'code']), arrayItem: true })),
});

/** A constant, or a field that the collection isn't known to have. */
const createUnknown = ({ target }: Scope, name: string, value: string): Field => ({
  ...getField({ target, type: 'string' }),
  name,
  pipeline: value,
});

const rename = (field: Field, name: string): Field =>
  getNameInDatabase(field) === name && !field.arrayItem
    ? asInput(field)
    : { ...omit(asInput(field), ['code', 'arrayItem']), name };

/** The field with new ids, since a view may show it twice. */
const asInput = (field: Field): Field => ({
  ...field,
  id: getNewGuid(),
  ...(field.properties && { properties: field.properties.map(asInput) }),
});
