import { parseMarkedJson } from '../../../common/bson/longNumbers.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord, recordOrEmpty, textOf } from '../../../model/objects.ts';
import { indexFields } from '../../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getDocumentPath } from '../../../modelling/keys/documentPaths.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { isOff, offWhen, print } from '../../writing/javaScript.ts';
import { type PipelineOfView, readPipeline } from './readPipeline.ts';
import { createUnjoinedTest, dropUnusedLookups, leadsToOne, withLookups } from './lookups.ts';
import { appendFieldChanges, reuseExpressions } from './keepStoredText.ts';
import { projectAround, splitStages } from './selectingStages.ts';
import {
  findLookupDocument,
  findMember,
  getMembers,
  isArrayField,
  isExclusion,
  leftOut,
  parseStages,
  type Shape,
  type Stage,
} from './shape.ts';

interface PipelineRequest extends PipelineOfView {
  /** Whether parts that are deactivated, or that the collection doesn't have, are printed as comments. */
  readonly isForScript?: boolean;
}

/**
 * The stages that give a view's fields: the stored ones, and behind them what changes their result where the fields
 * differ. Nothing if the stored pipeline can't be read.
 */
export const writePipeline = (request: PipelineRequest): readonly unknown[] | undefined => {
  const { properties: fields = [], pipeline } = request.view;
  const stored = parseStages(pipeline);
  if (!stored || fields.length === 0) return stored;

  const { isProjected, before, after } = splitStages(stored);
  const head = withLookups(request, before);
  const shape = readPipeline(request, head);
  const projection = isProjected ? recordOrEmpty(stored[before.length]?.['$project']) : undefined;
  const present = readPipeline(request, stored);
  if (pipeline?.trim() && !request.isForScript && (!projection || isExclusion(projection))) {
    const changed = writeWithoutProjection(request, { head, closing: stored.slice(before.length), given: present });
    if (changed) return print(changed) === print(stored) ? stored : changed;
  }

  const lettingIdIn = projection !== undefined && !('_id' in projection) && !findMember(shape, '_id');
  const scope = { ...request, shape, lettingIdIn };
  const wanted = writeProjection(scope, fields);
  const given = writeProjection({ ...scope, isForScript: false }, present);
  // Without a projection, a field that the model doesn't know to come in is let through, too.
  const changing = Object.entries(wanted).filter(
    ([name, value]) => isProjected || name in given || value !== `$${name}`,
  );
  if (print([head, Object.fromEntries(changing)]) === print([before, given])) return stored;

  const $project = projection ? reuseExpressions(fields, { wanted, stored: projection, given: present }) : wanted;
  return dropUnusedLookups([...head, ...projectAround(after, { wanted: $project, given })]);
};

interface UnprojectedStages {
  readonly head: readonly Stage[];
  /** The last stages, from a projection on that only leaves fields out. */
  readonly closing: readonly Stage[];
  readonly given: Shape;
}

/** For pipelines without a projection that lists fields: documents go on being let through. */
const writeWithoutProjection = (
  request: PipelineRequest,
  { head, closing, given }: UnprojectedStages,
): readonly Stage[] | undefined => {
  const { properties: fields = [] } = request.view;
  const isLast = closing.length === 1;
  const names = { $project: Object.fromEntries(fields.map((field) => [getNameInDatabase(field), 1])) };
  const used = dropUnusedLookups([...head, ...closing, names]).filter(isRecord);
  const stages = used.slice(0, isLast ? -2 : -1);
  const exclusion = isLast ? recordOrEmpty(closing[0]?.['$project']) : {};
  const shape = readPipeline(request, stages);
  const write = (field: Field): unknown => writeValue({ ...request, shape }, field, undefined);
  return appendFieldChanges(fields, { stages, exclusion, given, shape, write });
};

/** The stages as a script has them: the stored ones, unless the view has fields that it can't or shouldn't show. */
export const writeScriptStages = (request: PipelineOfView): readonly unknown[] | undefined => {
  const { model, view } = request;
  const stored = parseStages(view.pipeline);
  if (!stored || !view.pipeline?.trim()) return writePipeline({ ...request, isForScript: true });

  const { isProjected, before } = splitStages(stored);
  const listsFields = isProjected && !isExclusion(recordOrEmpty(stored[before.length]?.['$project']));
  const fields = [...indexFields(view).values()].map(({ field }) => field);
  const isOffInView = ({ refIdPath, isActivated }: Field): boolean =>
    isActivated === false && !isShownOff(model, refIdPath);
  if (!listsFields) {
    // Stages that let through whole documents have no place where a field could be a comment.
    const drop = (shown: Shape = []): Shape =>
      shown.flatMap((field) =>
        isOffInView(field) ? [] : field.properties ? { ...field, properties: drop(field.properties) } : field,
      );
    return fields.some(isOffInView)
      ? writePipeline({ ...request, view: { ...view, properties: drop(view.properties) } })
      : stored;
  }
  const isUnjoined = createUnjoinedTest(request);
  const isComment = (field: Field): boolean =>
    isOffInView(field) || isShownOff(model, field.refIdPath) || isUnjoined(field);
  return fields.some(isComment) ? writePipeline({ ...request, isForScript: true }) : stored;
};

const isShownOff = (model: Model, refIdPath: IdPath | undefined): boolean =>
  refIdPath !== undefined && getDocumentPath(model, refIdPath)?.isActivated === false;

interface Scope extends PipelineRequest {
  /** The fields of the documents that come into the stage. */
  readonly shape: Shape;
  /** Whether an `_id` comes in that the model doesn't know, because the stored projection doesn't exclude it. */
  readonly lettingIdIn?: boolean;
  /** Inside of a `$map`: the fields of its item. */
  readonly item?: Shape;
  /** Inside of a document: the link to it, up to the last dot. */
  readonly above?: string;
}

const writeProjection = (scope: Scope, fields: Shape): Stage => {
  const entries = writeMembers(scope, fields, scope.shape);
  if (Object.values(entries).every(isOff)) return { ...entries, _id: 1 };

  if (scope.lettingIdIn) return entries;
  // The server includes `_id` unless it is told not to.
  return entries['_id'] === undefined || isOff(entries['_id']) ? { ...entries, _id: 0 } : entries;
};

/** @param beside the fields that come in at the same place. Only those can be taken over by a 1. */
const writeMembers = (scope: Scope, fields: Shape, beside: Shape): Stage =>
  Object.fromEntries(
    fields.flatMap((field) => {
      const name = getNameInDatabase(field);
      const isNamed = field.pipeline !== leftOut && !showsPattern(scope.model, field);
      const value = isNamed ? writeField(scope, field, findMember(beside, name)) : undefined;
      return value === undefined || (isOff(value) && !scope.isForScript) ? [] : [[name, value]];
    }),
  );

/** The server takes no pattern for the names of fields, and would read the dots in it as a path. */
const showsPattern = (model: Model, { refIdPath }: Field): boolean =>
  refIdPath !== undefined && getItemByPath(model, refIdPath)?.isPatternField === true;

const writeField = (scope: Scope, field: Field, present?: Field): unknown => {
  const { model, isForScript = false } = scope;
  const isDeactivated = field.isActivated === false || isShownOff(model, field.refIdPath);

  return offWhen(isForScript && isDeactivated, writeValue(scope, field, present));
};

const writeValue = (scope: Scope, field: Field, present: Field | undefined): unknown => {
  const { model, shape, item = [] } = scope;
  const { refIdPath, properties = [] } = field;
  const expression = textOf(field.pipeline);
  const computed = expression && item.find((each) => each.pipeline === expression);
  if (expression && present?.pipeline === expression) return 1;
  if (computed) return `$$item.${getNameInDatabase(computed)}`;
  if (expression) return [parseMarkedJson(expression)].find(isRecord) ?? expression;
  if (!refIdPath && properties.length > 0) return writeContainer(scope, field, present);
  // A 1 would show again all fields that a person has just removed from it.
  if (!refIdPath && getMembers(model, present).length > 0) return { $literal: field.type === 'array' ? [] : {} };
  const name = getNameInDatabase(field);
  // An item of a list has no name, and may have lost all that it showed.
  if (!refIdPath) return present ? 1 : name ? `$${name}` : undefined;
  if (present?.refIdPath?.join() === refIdPath.join()) return 1;

  const inItem = locate(scope, item, refIdPath);
  const inDocument = locate(scope, shape, refIdPath);
  if (inItem) return `$$item.${inItem.join('.')}`;
  if (inDocument) {
    const link = `$${inDocument.join('.')}`;
    return leadsToOne(model, shape, inDocument) ? { $arrayElemAt: [link, 0] } : link;
  }
  // No stage brings the field: it belongs to another collection, which takes a lookup. This one may have a field of the
  // same name.
  return scope.isForScript ? offWhen(true, `$${getDocumentPath(model, refIdPath)?.names.join('.') ?? ''}`) : undefined;
};

const writeContainer = (scope: Scope, field: Field, present: Field | undefined): unknown => {
  const { model, above = '$' } = scope;
  const { type, properties = [] } = field;
  const link = above + getNameInDatabase(field);
  const inside = { ...scope, above: `${link}.` };
  const write = (fields: Shape, within: Scope, beside: Shape): unknown => {
    const entries = writeMembers(within, fields, beside);
    return offWhen(fields.length > 0 && Object.values(entries).every(isOff), entries);
  };
  const isPresentArray = isArrayField(model, present);
  if (type !== 'array') return write(properties, inside, isPresentArray ? [] : getMembers(model, present));

  const [only] = properties;
  const members = properties.length === 1 && only?.type === 'document' ? (only.properties ?? []) : undefined;
  const own = present && isPresentArray ? { array: present, link } : undefined;
  const source = members && (findLookedUp(scope, field) ?? own ?? findSource(scope, members));
  if (!members || !source) {
    const items = properties.flatMap((each) => writeField(scope, each) ?? []);
    const isShown = scope.isForScript ? items.length > 0 : !items.every(isOff);
    return isShown ? items : undefined;
  }

  const beside = getMembers(model, source.array);
  const isTakenOver = (value: unknown): boolean =>
    value === 1 || (isRecord(value) && Object.values(value).every(isTakenOver));
  if (source.link === own?.link && isTakenOver(writeMembers({ ...inside, isForScript: false }, members, beside))) {
    if (members.length > 0) return write(members, inside, beside);
    if (beside.length === 0) return 1;
  }
  // A path through an array would give each item the values of all items.
  const mapped = write(members, { ...scope, item: beside }, []);
  return offWhen(isOff(mapped), { $map: { input: source.link, as: 'item', in: mapped } });
};

/** The array whose documents a field of the view shows, and how an expression names it. */
interface Source {
  readonly array: Field;
  readonly link: string;
}

const findLookedUp = (scope: Scope, field: Field): Source | undefined => {
  const stage = findLookupDocument(field)?.stage;
  return isRecord(stage) ? findArray(scope, scope.shape, ['$', String(stage['as']).split('.')]) : undefined;
};

const findSource = (scope: Scope, members: Shape): Source | undefined => {
  const { shape, item = [] } = scope;
  for (const { refIdPath, pipeline } of members) {
    const inItem = refIdPath && locate(scope, item, refIdPath);
    const names = inItem ?? (refIdPath ? locate(scope, shape, refIdPath) : textOf(pipeline)?.slice(1).split('.'));
    const source = findArray(scope, inItem ? item : shape, [inItem ? '$$item.' : '$', names?.slice(0, -1) ?? []]);
    if (source) return source;
  }
  return undefined;
};

/** The first array along these names. */
const findArray = (
  scope: Scope,
  shape: Shape,
  [above, [name = '', ...below]]: readonly [string, readonly string[]],
): Source | undefined => {
  const field = findMember(shape, name);
  if (!field) return undefined;

  return isArrayField(scope.model, field)
    ? { array: field, link: above + name }
    : findArray(scope, getMembers(scope.model, field), [`${above}${name}.`, below]);
};

/** The names that lead to a field of an entity. */
const locate = (scope: Scope, shape: Shape, wanted: IdPath): readonly string[] | undefined => {
  const exact = shape.find(({ refIdPath }) => refIdPath?.join() === wanted.join());
  if (exact) return [getNameInDatabase(exact)];

  for (const field of shape) {
    const mayHoldIt = field.refIdPath?.every((id, place) => wanted[place] === id) ?? true;
    const below = mayHoldIt ? locate(scope, getMembers(scope.model, field), wanted) : undefined;
    if (below) return [getNameInDatabase(field), ...below];
  }
  return undefined;
};
