import { mapSliced, type Sliced } from '../../../common/breathe.ts';
import { printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { isEqual } from '../../../common/records.ts';
import type { Field } from '../../../model/field.ts';
import { getAssociatedId, type Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit, pick, recordOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { indexFields } from '../../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getDocumentPath } from '../../../modelling/keys/documentPaths.ts';
import { createUnjoinedTest } from './lookups.ts';
import { type PipelineOfView, readPipeline } from './readPipeline.ts';
import { findMember, isExclusion, leftOut, parseStages, type Shape, type Surroundings } from './shape.ts';
import { splitStages } from './selectingStages.ts';
import { writePipeline } from './writePipeline.ts';

/**
 * Other applications keep a view's expressions in its pipeline alone, and list only some of the fields that it gives.
 * Here the fields say all of that, so that an edit of one changes the pipeline for no other.
 */
export function* completeViews({ target, model }: Surroundings): Sliced<Model> {
  if (!model.views) return model;

  const views = yield* mapSliced(model.views, (view) =>
    view.properties?.length
      ? completeView({ target, model, view: withoutFalseLinks(model, view) }, markAsLeftOut)
      : view,
  );
  return views.some((view, place) => view !== model.views?.[place]) ? { ...model, views } : model;
}

/**
 * Earlier versions wrote an expression for fields of collections that no stage joins. It shows a field of the same name,
 * but of the view's own collection.
 */
const withoutFalseLinks = (model: Model, view: View): View => {
  const stages = parseStages(view.pipeline) ?? [];
  const { isProjected, before } = splitStages(stages);
  if (!isProjected) return view;

  const isUnjoined = createUnjoinedTest({ model, view });
  const links = new Map(
    view.properties?.flatMap((field) =>
      field.refIdPath && isUnjoined(field)
        ? [[getNameInDatabase(field), `$${getDocumentPath(model, field.refIdPath)?.names.join('.') ?? ''}`] as const]
        : [],
    ),
  );
  const projection = recordOrEmpty(stages[before.length]?.['$project']);
  const right = Object.fromEntries(Object.entries(projection).filter(([name, value]) => value !== links.get(name)));
  if (Object.keys(right).length === Object.keys(projection).length) return view;

  const $project = isExclusion(right) ? { _id: 1 } : right;
  return { ...view, pipeline: printMarkedJson(stages.with(before.length, { $project })) };
};

type ListOthers = (fields: Shape, isProjected: boolean) => Shape;

/** Fields that no stage is known to give. Where no stage projects, the server may let them through. */
export const markAsLeftOut: ListOthers = (fields, isProjected) =>
  fields.map((field) => (isProjected || field.refIdPath ? { ...field, pipeline: leftOut } : field));

/** Drops fields that showed one of the collection which is no longer there. */
const removeLostFields: ListOthers = (fields) =>
  fields.filter((field) => !field.refIdPath || field.pipeline === leftOut);

/**
 * The view with the fields that its pipeline gives, in the pipeline's order.
 * @param listOthers which of the view's other fields, which no stage is known to give, stay behind them
 */
export const completeView = (request: PipelineOfView, listOthers = removeLostFields): View => {
  const { view } = request;
  const stages = parseStages(view.pipeline);
  if (!stages || !view.pipeline?.trim() || isEqual(writePipeline(request), stages)) return view;

  const { isProjected } = splitStages(stages);
  const isUnjoined = createUnjoinedTest(request);
  const completion = {
    listOthers: (fields: Shape) =>
      fields.flatMap((field) => (isUnjoined(field) ? field : listOthers([field], isProjected))),
    getId: createIds(view),
  };
  const properties = completeFields(completion, view.properties, readPipeline(request, stages));
  return isEqual(properties, view.properties ?? []) ? view : { ...view, properties };
};

/** Ids that depend on the path alone: two readings of a file give equal fields, and so do two people's copies. */
const createIds = (view: View): Completion['getId'] => {
  const taken = new Set(indexFields(view).keys());
  return (path) => {
    let id = getAssociatedId(path, view.id);
    for (let count = 2; taken.has(id); count += 1) id = getAssociatedId(`${path} ${count}`, view.id);
    taken.add(id);
    return id;
  };
};

interface Completion {
  readonly listOthers: (fields: Shape) => Shape;
  readonly getId: (path: string) => Id;
  /** The names around the fields. */
  readonly above?: string;
}

const completeFields = (completion: Completion, fields: Shape = [], given: Shape): Shape => {
  const haveNames = !given.some(({ arrayItem }) => arrayItem);
  const find = (shape: Shape, field: Field, place: number): Field | undefined =>
    haveNames ? findMember(shape, getNameInDatabase(field)) : shape[place];
  const others = fields.filter((field, place) => !find(given, field, place));

  return [
    ...given.map((each, place) => {
      const inside = {
        ...completion,
        above: `${completion.above ?? ''}/${haveNames ? getNameInDatabase(each) : place}`,
      };
      const field = find(fields, each, place);
      return field ? completeField(inside, field, each) : withIds(inside, each);
    }),
    ...completion.listOthers(others),
  ];
};

const withIds = (completion: Completion, field: Field): Field => {
  const { above = '', getId } = completion;
  const id = getId(above);
  return field.properties
    ? { ...field, id, properties: completeFields(completion, [], field.properties) }
    : { ...field, id };
};

const completeField = (completion: Completion, field: Field, given: Field): Field => {
  const { pipeline, refIdPath, properties } = given;
  if (pipeline !== undefined) return withChanges<Field>(field, { pipeline });
  if (refIdPath?.join() === field.refIdPath?.join() && refIdPath) return field;
  const own = { ...omit(field, ['pipeline']), ...omit(given, ['id', 'name', 'code']), ...pick(field, ['isActivated']) };
  // The items of a list are no fields of an object, nor the other way round.
  const known = field.type === given.type ? field.properties : [];
  return properties ? { ...own, properties: completeFields(completion, known, properties) } : own;
};
