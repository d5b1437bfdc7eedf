import { printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { memoize } from '../../../common/memoize.ts';
import { getViewLevel } from '../../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import { withNote } from '../../../model/systemData.ts';
import type { View } from '../../../model/view.ts';
import { indexFields } from '../../../modelling/fieldIndex.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { exchangeNames } from '../../../modelling/names/namesInTexts.ts';
import { mergeViewFields } from '../../../modelling/views/mergeViewFields.ts';
import { type PipelineOfView, readPipeline } from './readPipeline.ts';
import { parseStages, type Surroundings } from './shape.ts';
import { writePipeline } from './writePipeline.ts';

export const hasPipelines = (target: TargetConfigs): boolean =>
  getViewLevel(target).some(({ structure }) =>
    structure.some(({ fieldKeyword, hidden }) => fieldKeyword === 'pipeline' && !hidden),
  );

/** A view that has no pipeline gets the one that gives its fields. A stored one is for `updatePipelinesAfterEdit` to change. */
export const updateView = (request: PipelineOfView): View => {
  const { target, model, view } = request;
  if (view.pipeline?.trim()) return view;
  if (!hasPipelines(target) || isReference(view) || !indexById(model.collections).has(view.viewOn ?? '')) return view;

  const { collections, definitions, externalDefinitions, vodaravoDefinitions } = model;
  const sources = [...listSourceIds(view)].map((id) => indexById(collections).get(id));
  const inputs = [target, definitions, externalDefinitions, vodaravoDefinitions, ...sources];
  const known = updates.get(view);
  if (known?.inputs.every((input, place) => input === inputs[place])) return known.updated;

  const stages = writePipeline(request);
  const updated = stages?.length ? { ...view, pipeline: printMarkedJson(stages) } : view;
  updates.set(view, { inputs, updated });
  return updated;
};

/** Every save asks for all views, and most edits change none, so results are kept. */
const updates = new WeakMap<View, { readonly inputs: readonly unknown[]; readonly updated: View }>();

const listSourceIds = memoize(
  (view: View) =>
    new Set([view.viewOn ?? '', ...[...indexFields(view).values()].flatMap(({ field }) => field.refIdPath?.[0] ?? [])]),
);

export const updateViews = ({ target, model: given }: Surroundings): Model => {
  const model = exchangeNames(given);
  if (!model.views) return given;
  const views = mapList(model.views, (view) => updateView({ target, model, view }));
  return exchangeNames(withChanges(model, { views }));
};

/** The view with the fields that its pipeline gives: none without one, and those that it has when it can't be read. */
export const generateViewFromPipeline = (request: PipelineOfView): View => {
  const { view } = request;
  const stages = parseStages(view.pipeline);
  if (!stages) return view;

  return {
    ...markOldNames(view, false),
    properties: view.pipeline?.trim() ? mergeViewFields(view.properties, readPipeline(request, stages)) : [],
  };
};

/**
 * Marks whether it wasn't clear what a rename does to the query of the view, which the model can't tell later. An edit of
 * the query clears the mark.
 */
export const markOldNames = (view: View, hasOldNames: boolean): View =>
  withNote(view, 'hasUnclearNames', hasOldNames || undefined);
