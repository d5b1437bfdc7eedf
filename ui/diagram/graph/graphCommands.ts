/*
 * Defines the commands offered on a graph: switches for the force layout and for what is painted,
 * and a choice of node size. The paint switches share one builder, as they differ only in option
 * and text, and they write general options. The force layout belongs to the shown diagram instead,
 * so its tick and its run both look up that diagram's id.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import { getCompleteGraph, getNodeArea, isForceLayoutEnabled } from '../../../diagrams/graph/graphLayout.ts';
import type { GraphNode } from '../../../model/layout.ts';
import { changeCircleSize, toggleForceLayout } from '../../editing/graphs/editGraph.ts';
import { getSelectedBoxIds } from '../../editing/selection/selectObjects.ts';
import { isOnGraph } from '../../frame/commands/selectedContext.ts';
import { toCommands, type EditingCommand } from '../../frame/commands/toCommands.ts';
import { getDocument } from '../../store/document.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { changeGeneralOptions } from '../../store/options.ts';
import type { WindowState } from '../../store/state.ts';

/** A switch for an option of all graphs, in all models. */
const optionSwitch = (
  option: 'showRelationshipName' | 'nameAlongTheLine' | 'showPropertiesBoxes',
  text: TextKey,
): EditingCommand => ({
  text,
  readOnly: [],
  offeredWhen: isOnGraph,
  isTicked: ({ options }) => options.general[option],
  run: function toggleGraphOptionAction(dispatch, getState) {
    // The present value is read when the command runs, not when it was offered, so two quick runs
    // cancel each other out.
    dispatch(changeGeneralOptions({ [option]: !getState().options.general[option] }));
  },
});

/**
 * Selected ids that are not among the nodes of the shown graph, such as those of notes, drop out
 * here.
 */
const getSelectedNodes = (state: WindowState): readonly GraphNode[] => {
  const selected = new Set(getSelectedBoxIds(state.selection));
  return getCompleteGraph({ ...getDocument(state), ...getShownDiagram(state) }).erd.filter(({ id }) =>
    selected.has(id),
  );
};

export const graphCommands = toCommands({
  toggleForceLayout: {
    text: 'MAIN_MENU___VIEW_FORCE_DIRECTED_GRAPH_LAYOUT',
    offeredWhen: isOnGraph,
    isTicked: (state) => isForceLayoutEnabled(state.layout, getShownDiagram(state).diagramId),
    run: function toggleForceLayoutAction(dispatch, getState) {
      dispatch(toggleForceLayout(getShownDiagram(getState()).diagramId));
    },
  },
  toggleShowingRelationshipName: optionSwitch('showRelationshipName', 'MAIN_MENU___VIEW_RELATIONSHIP_NAMES'),
  toggleNameAlongTheLine: optionSwitch('nameAlongTheLine', 'MAIN_MENU___VIEW_NAME_ALONG_RELATIONSHIP'),
  toggleShowingPropertiesBoxes: optionSwitch('showPropertiesBoxes', 'MAIN_MENU___VIEW_PROPERTIES_BOX'),
  setSelectedGraphNodeSize: {
    text: 'TOOLBAR___GRAPH_DB_NODE_SIZE',
    offeredWhen: isOnGraph,
    // Any selected box makes the command available. If none of them is a node, the sizes are
    // listed but disabled.
    when: (_, { selection }) => getSelectedBoxIds(selection).length > 0,
    getItems: (state) => {
      const nodes = getSelectedNodes(state);
      // A size is ticked only when all selected nodes have it: with widths 80 and 100, none is.
      // The check on the length is needed because `every` is true for an empty list.
      return erdConfig.graphDefaultData.sizes.map((size) => ({
        id: String(size),
        text: String(size),
        isEnabled: nodes.length > 0,
        isTicked: nodes.length > 0 && nodes.every((node) => getNodeArea(node).width === size),
        run: changeCircleSize({ ids: nodes.map(({ id }) => id), ...getShownDiagram(state) }, size),
      }));
    },
    // The sizes carry their own `run`, so the command itself has nothing to do.
    run: () => {},
  },
});
