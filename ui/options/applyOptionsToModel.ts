/*
 * Adapts the open model's layout and relationships to options that are already in the store, with
 * the former ones passed in for comparison. Graph defaults are handed to existing items first,
 * where the draft asks for it. Then the usual display is compared before and after: a changed key
 * is removed from the shown diagram's own options, and a change in it or in the grounds for box
 * sizes has all diagrams fitted again.
 */
import { isEqual } from '../../common/records.ts';
import { changeBoxes } from '../../diagrams/layout/boxes.ts';
import { setDiagramDisplayOptions } from '../../diagrams/layout/displayOptions.ts';
import { getOptionsOfDiagram, getUsualDisplay } from '../../diagrams/scene/diagramContent.ts';
import type { ErdLayout, GraphViewLayout } from '../../model/layout.ts';
import { omit } from '../../model/objects.ts';
import { fitAllDiagrams } from '../editing/diagramViews/fitShownBoxes.ts';
import { changeLayout } from '../store/layout.ts';
import { modelPropertiesChanged } from '../store/mainModel.ts';
import { getShownDiagram } from '../store/openTabs.ts';
import type { OptionsState } from '../store/options.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import type { OptionsDraft } from './draft.ts';

/** Applies options that have just changed to the open model. Most leave it as it is. */
export const applyOptionsToModel = (draft: OptionsDraft, before: OptionsState): Thunk =>
  function applyOptionsToModelAction(dispatch, getState) {
    // Stands before the early return, because these defaults are to be spread even if no display
    // option changed.
    dispatch(applyGraphDefaults(draft));
    const target = getTarget(getState());
    const { options, layout } = getState();
    const old = getUsualDisplay(before.general, target);
    const usual = getUsualDisplay(options.general, target);
    // Keys of both sides, so that one found on a single side counts as well: from `{a: true}` to
    // `{a: true, b: false}`, only `b` has changed.
    const changed = Object.keys({ ...old, ...usual }).filter((key) => old[key] !== usual[key]);
    if (changed.length === 0 && isEqual(getSizeGrounds(before), getSizeGrounds(options))) return;

    // The diagram in front may have a switch of its own that says the opposite. It is reset, or the option would seem
    // to do nothing.
    const { diagramId } = getShownDiagram(getState());
    const own = getOptionsOfDiagram(layout, diagramId);
    if (changed.some((key) => key in own)) {
      const diagram = diagramId
        ? ({ diagramType: 'diagramView', diagramId } as const)
        : ({ diagramType: 'erd' } as const);
      // Only the changed keys go. Own options `{a: false, b: true}` with `a` changed become `{b:
      // true}`, so the diagram's other switches survive.
      dispatch(changeLayout((now) => setDiagramDisplayOptions(now, { ...diagram, options: omit(own, changed) })));
    }
    dispatch(fitAllDiagrams);
  };

/**
 * Further options that call for a new fitting when they change. Each call makes a new array, so
 * the results must be compared by content.
 */
const getSizeGrounds = ({ general, namingConvention }: OptionsState) => [
  general.autoHeight,
  general.autoWidth,
  general.enableAbbreviationMode,
  namingConvention.displayName,
];

/**
 * A default reaches existing items only if its own switch is on and it has a value; a size of 0 or
 * an empty colour changes nothing.
 */
const applyGraphDefaults = ({ general, graphDefaultsForAll: isForAll }: OptionsDraft): Thunk =>
  function applyGraphDefaultsAction(dispatch, getState) {
    const { graphDBNodeDefaultSize: size, graphDBNodeDefaultColor: hex, defaultLineThickness: lineSize } = general;
    const { collections = [], relationships = [], diagramViews = [] } = getState().mainModel;
    if (isForAll.size && size) dispatch(changeLayout((layout) => withNodeSize(layout, size)));
    if (isForAll.color && hex) {
      const changes = new Map(collections.map(({ id }) => [id, { color: { hex } }]));
      // `undefined` means the main diagram, which has no id. Each diagram keeps its own boxes and
      // needs its own change.
      for (const id of [undefined, ...diagramViews.map((view) => view.id)]) {
        dispatch(changeLayout((layout) => changeBoxes(layout, changes, id)));
      }
    }
    if (isForAll.thickness && lineSize) {
      dispatch(modelPropertiesChanged({ relationships: relationships.map((each) => ({ ...each, lineSize })) }));
    }
  };

/**
 * Resizes the nodes of the main diagram and of each diagram view. A view without a graph is
 * returned as the same object, and a layout without diagram views doesn't gain an empty list.
 */
const withNodeSize = (layout: ErdLayout, size: number): ErdLayout => {
  const resize = <Diagram extends { readonly graphView?: GraphViewLayout }>(diagram: Diagram): Diagram => {
    const { graphView } = diagram;
    const erd = graphView?.erd.map((node) => ({ ...node, size }));
    return graphView ? { ...diagram, graphView: { ...graphView, erd } } : diagram;
  };
  return { ...resize(layout), ...(layout.diagramViews && { diagramViews: layout.diagramViews.map(resize) }) };
};
