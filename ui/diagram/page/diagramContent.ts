import { createSelector } from 'reselect';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { checkFeature, checkIfOneOfFeaturesEnabled } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Id } from '../../../model/ids.ts';
import { getBlockItem } from '../../../modelling/items/newRelationships.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import type { AnnotationBox, DiagramViewLayout, DisplayOptions, ErdBox, ErdLayout } from '../../../model/layout.ts';
import { getDbLevelOptions } from '../../../diagrams/layout/subclassStyles.ts';
import { getSubclassLineIds } from '../../../diagrams/scene/drawnRelationships.ts';
import { createModelReader } from '../../../diagrams/scene/modelReader.ts';
import type { DiagramContent } from '../../../diagrams/scene/scene.ts';

const noOptions: DisplayOptions = {};
const noBoxes: readonly never[] = [];

/** What one diagram of the open model shows. Each on the page has its own selector, which keeps its last result. */
export const createContentSelector = (diagramId: Id | undefined): ((state: WindowState) => DiagramContent) => {
  const getPlaces = createSelector(
    [({ layout }: WindowState) => layout.erd, ({ layout }: WindowState) => layout.decorativeSymbols, getViewLayout],
    (erd, annotations, view) => (diagramId ? sortBoxes(view) : { boxes: erd, annotations }),
  );
  const getDisplayOptions = createSelector(
    [
      ({ layout }: WindowState) => getOptionsOfDiagram(layout, diagramId),
      ({ options }: WindowState) => options.general.hideModelViews,
    ],
    (options, hideModelViews): DisplayOptions => ({ ...options, hideModelViews }),
  );
  const getReader = createSelector(
    [
      getTarget,
      ({ mainModel }: WindowState) => mainModel,
      ({ options }: WindowState) => options.namingConvention.displayName,
      ({ options }: WindowState) => options.general.enableAbbreviationMode,
      getDisplayOptions,
    ],
    (target, model, displayName, enableAbbreviationMode, options) =>
      createModelReader({ target, model, display: { displayName, enableAbbreviationMode, options } }),
  );
  const getOptions = createSelector(
    [
      getTarget,
      ({ mainModel }: WindowState) => mainModel.collections,
      ({ layout }: WindowState) => layout.options,
      getViewLayout,
    ],
    (target, collections, options, view) => {
      if (getNesting(target) !== 'subclass') return options;
      const style = { fieldKeyword: 'quorvelanStyles', path: ['subclassRelationships'] };
      const defaultStyle = getBlockItem({ target, category: 'model', ...style });
      return getDbLevelOptions({ options, view, subclassIds: getSubclassLineIds(collections), defaultStyle });
    },
  );
  return createSelector(
    [
      ({ mainModel }: WindowState) => mainModel,
      getPlaces,
      ({ layout }: WindowState) => layout.buckets,
      ({ layout }: WindowState) => layout.collapsedNodes,
      getViewLayout,
      getDisplayOptions,
      getReader,
      (state: WindowState) => getNesting(getTarget(state)),
      getOptions,
      ({ options }: WindowState) => options.general.autoWidth,
    ],
    (
      model,
      { boxes, annotations },
      buckets,
      collapsedNodes,
      view,
      displayOptions,
      reader,
      nesting,
      options,
      autoWidth,
    ): DiagramContent => ({
      model,
      boxes,
      annotations,
      containerBoxes: diagramId ? (view?.buckets ?? noBoxes) : buckets,
      ...(view?.hiddenBuckets && { hiddenContainers: view.hiddenBuckets }),
      ...(view?.relationships && { relationshipStyles: view.relationships }),
      ...(collapsedNodes && { collapsedNodes }),
      displayOptions,
      reader,
      ...(nesting && { nesting }),
      ...(options && { options }),
      autoWidth,
      erdConfig,
    }),
  );

  function getViewLayout({ layout }: WindowState): DiagramViewLayout | undefined {
    return findDiagramView(layout, diagramId);
  }
};

const getNesting = (target: TargetConfigs): DiagramContent['nesting'] => {
  if (checkFeature(target, 'nestedCollections.subclassRelationships')) return 'subclass';
  return checkIfOneOfFeaturesEnabled(target, 'nestedCollections') ? 'nested' : undefined;
};

export const getOptionsOfDiagram = (layout: ErdLayout, diagramId: Id | undefined): DisplayOptions =>
  (diagramId ? findDiagramView(layout, diagramId)?.displayOptions : layout.displayOptions) ?? noOptions;

/** On a diagram view, annotations stand among the other boxes. */
const sortBoxes = (
  view: DiagramViewLayout | undefined,
): { readonly boxes: readonly ErdBox[]; readonly annotations: readonly AnnotationBox[] } => ({
  boxes: view?.entities ?? noBoxes,
  annotations: view?.entities ?? noBoxes,
});
