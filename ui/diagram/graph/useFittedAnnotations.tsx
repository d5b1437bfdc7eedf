/*
 * After a change of the annotations, compares them with those of the effect's previous run and
 * dispatches the sizes that findSizes answers.
 */
import { useEffect, useRef } from 'react';
import type { Graph } from '../../../diagrams/graph/graph.ts';
import { getBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import { findSizes } from '../../../diagrams/scene/findSizes.ts';
import { fontRuler as ruler } from '../../../diagrams/scene/fonts.ts';
import { emptyScene } from '../../../diagrams/scene/scene.ts';
import type { Id } from '../../../model/ids.ts';
import { resizeToContent } from '../../editing/diagramViews/fitBoxes.ts';
import { useWindowStore } from '../../frame/hooks.tsx';

/** Notes take the size of their texts, as on the diagram of boxes. */
export const useFittedAnnotations = ({ annotations }: Graph, diagramId: Id | undefined): void => {
  const { dispatch, getState } = useWindowStore();
  // Starts with the first annotations, so the first run compares the list with itself.
  const last = useRef(annotations);

  useEffect(() => {
    const { layout, options } = getState();
    const sizes = findSizes({
      scene: { ...emptyScene, annotations },
      before: { ...emptyScene, annotations: last.current },
      boxesToFit: layout.expandCollections,
      // A width is kept where its automatic setting is off.
      keepsWidth: (id) => !getBoxOptions(layout, id, options.general).autoWidth,
      ruler,
    });
    // Set before the dispatch, so that annotations changed by the resizing are compared with
    // these. The chain ends once no sizes are answered.
    last.current = annotations;
    if (sizes.length > 0) dispatch(resizeToContent(sizes, diagramId));
  }, [annotations, diagramId, dispatch, getState]);
};
