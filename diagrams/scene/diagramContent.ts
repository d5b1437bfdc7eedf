/*
 * Gathers what one diagram shows, either the model's own or a diagram view, from the model, its
 * layout, the target and the chosen options. A reader is a chain of reselect selectors, which
 * compute again only when an input is no longer the same value or object. Display options feed the
 * model reader, and both join the boxes, nesting and line options in the final content. Edits must
 * therefore replace changed parts of the source instead of mutating them. Callers keep one reader
 * between edits to profit from this, since getDiagramContent creates a new one on each call.
 */
import { createSelector } from 'reselect';
import { memoizeWith } from '../../common/memoize.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { checkFeature, checkNestingFeature, hasNestedEntities } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import type { UsualBoxOptions } from '../layout/boxOptions.ts';
import type { Id } from '../../model/ids.ts';
import { getBlockItem } from '../../modelling/items/newRelationships.ts';
import { findDiagramView } from '../../model/layoutLists.ts';
import type { AnnotationBox, DiagramViewLayout, DisplayOptions, ErdBox, ErdLayout } from '../../model/layout.ts';
import { getNestedLayout } from '../layout/nesting.ts';
import { getDbLevelOptions } from '../layout/subclassStyles.ts';
import { getSubclassLineIds } from './drawnRelationships.ts';
import { createModelReader } from './modelReader.ts';
import { withReferredSymbols } from './referredSymbols.ts';
import type { DiagramContent } from './scene.ts';

/** The options that a person has chosen for all diagrams. */
export interface DiagramOptions {
  readonly general: UsualBoxOptions & {
    readonly enableAbbreviationMode: boolean;
    readonly hideModelViews: boolean;
    readonly diagramDisplay?: DisplayOptions;
    readonly hideErdDetails?: boolean;
    /**
     * Only true has an effect: false leaves the value from diagramDisplay as it is.
     */
    readonly sortPrimaryKeysToTop?: boolean;
    readonly details?: boolean;
    /**
     * Replaces the whole list from diagramDisplay, even if it is empty, since an empty array is
     * truthy.
     */
    readonly fontStyle?: readonly string[];
    readonly alignEmptyEntities?: 'none' | 'vertical' | 'horizontal';
    readonly graphDBNodeDefaultColor?: string;
    readonly graphDBNodeDefaultSize?: number;
    readonly showRelationshipName?: boolean;
    readonly nameAlongTheLine?: boolean;
    readonly showPropertiesBoxes?: boolean;
  };
  readonly namingConvention: { readonly displayName: NameKind };
}

/** The data from which the diagrams of a model are created. */
export interface DiagramSource extends Document {
  readonly target: TargetConfigs;
  readonly options: DiagramOptions;
  readonly drawsReferences?: boolean;
}

/** Returns the content of a diagram: the model's own one, or a diagram view. */
export const getDiagramContent = (source: DiagramSource, diagramId?: Id): DiagramContent =>
  createContentReader(diagramId)(source);

const getTarget = ({ target }: DiagramSource): TargetConfigs => target;
/**
 * One shared object, because a new one on each call would look like a changed input and make the
 * selectors compute again.
 */
const noOptions: DisplayOptions = {};
const noBoxes: readonly never[] = [];

/** Creates a function that returns the content again after each edit. Unchanged parts stay the same objects. */
export const createContentReader = (diagramId: Id | undefined): ((source: DiagramSource) => DiagramContent) => {
  // A view keeps boxes and annotations in one list, so both results are its entities. An id for
  // which no view is found gives empty lists, not the boxes of the model.
  const getPlaces = createSelector(
    [({ layout }: DiagramSource) => layout.erd, ({ layout }: DiagramSource) => layout.decorativeSymbols, getViewLayout],
    (erd, annotations, view) => (diagramId ? sortBoxes(view) : { boxes: erd, annotations }),
  );
  // Later spreads win: the diagram's own switches override the usual ones, but hideModelViews
  // comes from the general options whatever the diagram says. With a usual hideDetails of true and
  // false on the diagram, the result is false.
  const getDisplayOptions = createSelector(
    [
      ({ layout }: DiagramSource) => getOptionsOfDiagram(layout, diagramId),
      ({ options }: DiagramSource) => options.general.hideModelViews,
      ({ options, target }: DiagramSource) => getUsualDisplay(options.general, target),
    ],
    (options, hideModelViews, usual): DisplayOptions => ({ ...usual, ...options, hideModelViews }),
  );
  // The layout only matters here through the display options, so moving a box is no reason for a
  // new reader.
  const getReader = createSelector(
    [
      getTarget,
      ({ model }: DiagramSource) => model,
      ({ options }: DiagramSource) => options.namingConvention.displayName,
      ({ options }: DiagramSource) => options.general.enableAbbreviationMode,
      getDisplayOptions,
    ],
    (target, model, displayName, enableAbbreviationMode, options) =>
      createModelReader({ target, model, display: { displayName, enableAbbreviationMode, options } }),
  );
  // Depends on the collections and not on the whole model, so edits to relationships alone don't
  // collect the line ids again.
  const getOptions = createSelector(
    [
      getTarget,
      ({ model }: DiagramSource) => model.collections,
      ({ layout }: DiagramSource) => layout.options,
      getViewLayout,
    ],
    (target, collections, options, view) => {
      if (getNesting(target) !== 'subclass') return options;
      const style = { fieldKeyword: 'quorvelanStyles', path: ['subclassRelationships'] };
      const defaultStyle = getBlockItem({ target, category: 'model', ...style });
      // An entity "a" with the child "b" gives the line ids "ba" and "aa", the second for the
      // common line of its subclasses.
      return getDbLevelOptions({ options, view, subclassIds: getSubclassLineIds(collections), defaultStyle });
    },
  );
  // A view brings its own containers and line styles, while collapsed nodes come from the layout
  // for both kinds of diagram. The nested layout is only passed on together with a nesting.
  return createSelector(
    [
      ({ model }: DiagramSource) => model,
      getPlaces,
      ({ layout }: DiagramSource) => layout.buckets,
      ({ layout }: DiagramSource) => layout.collapsedNodes,
      getViewLayout,
      getDisplayOptions,
      getReader,
      ({ target }: DiagramSource) => getNesting(target),
      ({ target, layout }: DiagramSource) => getNestedLayout(target, layout),
      getOptions,
      ({ options }: DiagramSource) => options.general.autoWidth,
      ({ drawsReferences = false }: DiagramSource) => drawsReferences,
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
      nestedLayout,
      options,
      autoWidth,
      drawsReferences,
    ): DiagramContent => ({
      model: withReferredSymbols(model),
      boxes,
      annotations,
      containerBoxes: diagramId ? (view?.buckets ?? noBoxes) : buckets,
      ...(view?.hiddenBuckets && { hiddenContainers: view.hiddenBuckets }),
      ...(view && { relationshipStyles: view.relationships ?? noBoxes }),
      ...(collapsedNodes && { collapsedNodes }),
      displayOptions,
      reader,
      ...(nesting && { nesting, nestedLayout }),
      ...(options && { options }),
      autoWidth,
      drawsReferences,
      erdConfig,
    }),
  );

  // Has to stay a function declaration: the selectors above use it before this line is reached,
  // where a const would throw.
  function getViewLayout({ layout }: DiagramSource): DiagramViewLayout | undefined {
    return findDiagramView(layout, diagramId);
  }
};

/**
 * Subclasses are checked first, so they win if a target has both features.
 */
const getNesting = (target: TargetConfigs): DiagramContent['nesting'] => {
  if (checkNestingFeature(target, 'subclassRelationships')) return 'subclass';
  return hasNestedEntities(target) ? 'nested' : undefined;
};

/** The switches for diagrams that have none of their own. */
export const getUsualDisplay = memoizeWith(
  (general: DiagramOptions['general'], target: TargetConfigs): DisplayOptions => ({
    ...(checkFeature(target, 'displayOptions.hideNonNullableAttributes') && { hideNonNullableAttributes: true }),
    ...general.diagramDisplay,
    ...(general.fontStyle && { fontStyle: general.fontStyle }),
    ...(general.sortPrimaryKeysToTop && { sortPrimaryKeysToTop: true }),
    ...(general.hideErdDetails && checkFeature(target, 'enableErdToggle') && { hideDetails: true }),
  }),
);

/**
 * A view without switches of its own gets the empty options, not those of the model's diagram.
 */
export const getOptionsOfDiagram = (layout: ErdLayout, diagramId: Id | undefined): DisplayOptions =>
  (diagramId ? findDiagramView(layout, diagramId)?.displayOptions : layout.displayOptions) ?? noOptions;

/** On a diagram view, annotations are stored with the other boxes. */
const sortBoxes = (
  view: DiagramViewLayout | undefined,
): { readonly boxes: readonly ErdBox[]; readonly annotations: readonly AnnotationBox[] } => ({
  boxes: view?.entities ?? noBoxes,
  annotations: view?.entities ?? noBoxes,
});
