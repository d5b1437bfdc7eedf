import { mapSliced, type Sliced } from '../../../common/breathe.ts';
import type { Field } from '../../../model/field.ts';
import { withIdsOf } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit, pick, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { type PipelineOfView, readPipeline } from './readPipeline.ts';
import { findMember, leftOut, parseStages, type Shape, type Surroundings } from './shape.ts';
import { splitStages } from './selectingStages.ts';
import { updateView } from './updateView.ts';

/**
 * Other applications keep a view's expressions in its pipeline alone, and list only some of the fields that it gives.
 * Here the fields say all of that, so that the pipeline that is made of them is the stored one.
 */
export function* completeViews({ target, model }: Surroundings): Sliced<Model> {
  if (!model.views) return model;

  const views = yield* mapSliced(model.views, (view) => completeView({ target, model, view }));
  return views.some((view, place) => view !== model.views?.[place]) ? { ...model, views } : model;
}

const completeView = (request: PipelineOfView): View => {
  const { view } = request;
  const stages = parseStages(view.pipeline);
  if (!stages?.length || !view.properties?.length || updateView(request) === view) return view;

  // Two readings of a file are to be equal.
  const given = withIdsOf(view.id, () => readPipeline(request, stages));
  return { ...view, properties: completeFields(view.properties, given, splitStages(stages).isProjected) };
};

/**
 * In the order of the pipeline, and behind them what no stage is known to give. Where none projects, the server may let
 * that through.
 */
const completeFields = (fields: Shape = [], given: Shape, isProjected: boolean): Shape => {
  const haveNames = !given.some(({ arrayItem }) => arrayItem);
  const find = (shape: Shape, field: Field, place: number): Field | undefined =>
    haveNames ? findMember(shape, getNameInDatabase(field)) : shape[place];
  const others = fields.filter((field, place) => !find(given, field, place));

  return [
    ...given.map((each, place) => completeField(find(fields, each, place), each, isProjected)),
    ...others.map((field) => (isProjected || field.refIdPath ? { ...field, pipeline: leftOut } : field)),
  ];
};

const completeField = (field: Field | undefined, given: Field, isProjected: boolean): Field => {
  if (!field) return given;

  const { pipeline, refIdPath, properties } = given;
  if (pipeline !== undefined) return withChanges<Field>(field, { pipeline });
  if (refIdPath?.join() === field.refIdPath?.join() && refIdPath) return field;
  const own = { ...field, ...omit(given, ['id', 'name', 'code']), ...pick(field, ['isActivated']) };
  return properties ? { ...own, properties: completeFields(field.properties, properties, isProjected) } : own;
};
