/*
 * Reads from the store what the diagram in front consists of and passes it to the canvas, with the
 * container list, zoom bar and colour picker beside it. The outer component only finds out which
 * diagram is shown; the inner one holds the state that belongs to that one diagram. What a person
 * does on the canvas goes out through one actions object, except that a request for a colour comes
 * back as local state and opens the picker. The handle that useSight provides serves the effects
 * that need the canvas itself.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import type { Id } from '../../../model/ids.ts';
import { getDiagramSelection } from '../../editing/selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { isGrabbed } from '../../editing/diagramViews/sight.ts';
import { useWindowState, useWindowStore } from '../../frame/hooks.tsx';
import { getTarget } from '../../store/targets.ts';
import { Diagram, type DiagramHandle } from '../canvas/Diagram.tsx';
import { isSwitchedOn } from '../../../diagrams/layout/displayOptions.ts';
import type { Point } from '../../../model/layout.ts';
import type { DiagramContent } from '../../../diagrams/scene/scene.ts';
import { getColorText } from '../../../diagrams/scene/sceneBoxes.ts';
import { BoxColorPicker } from './BoxColorPicker.tsx';
import { ContainerList } from './ContainerList.tsx';
import { createDiagramActions } from './diagramActions.ts';
import { getOptionsOfDiagram } from '../../../diagrams/scene/diagramContent.ts';
import { createContentSelector } from './diagramContent.ts';
import './diagramPage.css';
import { createDiagramTexts } from './diagramTexts.ts';
import { EmptyDiagram } from './EmptyDiagram.tsx';
import { useRevealSelected } from './useRevealSelected.tsx';
import { useSight } from './useSight.tsx';
import { ZoomBar } from './ZoomBar.tsx';

/** The diagram in front: the model's own, or a diagram view's. */
export const DiagramPage = () => {
  const diagramId = useWindowState((state) => getShownDiagram(state).diagramId);
  const modelId = useWindowState(({ mainModel }) => mainModel.id);
  // Another model or diagram gives another key, so React builds the inner component anew. Without
  // it, a picker opened for a box of one diagram would stay open over the next.
  return <DiagramOf key={`${modelId} ${diagramId}`} diagramId={diagramId} />;
};

const DiagramOf = ({ diagramId }: { readonly diagramId: Id | undefined }) => {
  const { dispatch, getState } = useWindowStore();
  // One selector is kept for each diagram id, instead of a new one at every render.
  const content = useWindowState(useMemo(() => createContentSelector(diagramId), [diagramId]));
  const selection = useWindowState((state) => getDiagramSelection(state.selection));
  const boxesToFit = useWindowState(({ layout }) => layout.expandCollections);
  // The stored option says that names are hidden, hence the negation. The diagram's own options
  // are spread last and win: hidden in general but set to false here, the names show.
  const showsLineNames = useWindowState(
    ({ layout, options }) =>
      !isSwitchedOn(
        { ...options.general.diagramDisplay, ...getOptionsOfDiagram(layout, diagramId) },
        'hideErdRelationshipsNames',
      ),
  );
  const groundColor = useWindowState(({ layout }) => getColorText(layout.erdBackgroundColor));
  const sketchyZoom = useWindowState(({ options }) => options.general.sketchyErdZoomLevel);
  const isHeld = useWindowState((state) => isGrabbed(state, { diagramId }));
  const target = useWindowState(getTarget);
  const texts = useMemo(() => createDiagramTexts(target), [target]);
  const { handle, zoom, onReady } = useSight<DiagramHandle>({ diagramId });
  const [pickedBox, setPickedBox] = useState<{ readonly id: Id; readonly place: Point }>();
  const closePicker = useCallback(() => setPickedBox(undefined), []);
  // Stays the same object between renders. The setter of the picked box may be missing from the
  // dependencies, as React never changes it.
  const actions = useMemo(
    () =>
      createDiagramActions({
        dispatch,
        getState,
        diagramId,
        onPickColor: ({ path: [id = ''] }, place) => setPickedBox({ id, place }),
      }),
    [dispatch, getState, diagramId],
  );

  useRevealSelected(handle);
  useEffect(() => {
    // The bench is loaded on demand, in measuring mode only and once there is a handle to give it.
    if (import.meta.env.MODE !== 'measuring' || !handle) return undefined;
    void import('../canvas/bench.tsx').then(({ installDiagramBench }) => installDiagramBench(handle));
    // The next diagram may take a while, and this one would answer in its place.
    return () => {
      delete window.diagramBench;
    };
  }, [handle]);

  return (
    <div className="diagram-page">
      <Diagram
        texts={texts}
        content={content}
        selection={selection}
        actions={actions}
        isPointerMode={!isHeld}
        showsLineNames={showsLineNames}
        groundColor={groundColor}
        sketchyZoom={sketchyZoom}
        {...(boxesToFit && { boxesToFit })}
        onReady={onReady}
      />
      {isEmpty(content) && <EmptyDiagram diagramId={diagramId} />}
      <ContainerList diagramId={diagramId} />
      <ZoomBar zoom={zoom} />
      {pickedBox && <BoxColorPicker {...pickedBox} diagramId={diagramId} onClose={closePicker} />}
    </div>
  );
};

/**
 * Containers count as content too, so a diagram with one container and no boxes doesn't get the
 * empty page.
 */
const isEmpty = ({ boxes, annotations, containerBoxes }: DiagramContent): boolean =>
  boxes.length + annotations.length + containerBoxes.length === 0;
