/*
 * Shows the diagram in front and connects it to the window's state. The outer component picks the
 * diagram, and the inner one gathers its content, selection and view for the canvas. Once the
 * canvas reports a handle, the page restores the view and registers the handle, so that commands
 * elsewhere can zoom, fit or arrange this diagram until the page goes.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Id } from '../../../model/ids.ts';
import { getDiagramSelection } from '../../editing/selection/selectObjects.ts';
import { getShownDiagram } from '../../editing/tabs/openTabs.ts';
import { getView } from '../../editing/diagramViews/sight.ts';
import { useWindowDispatch, useWindowState } from '../../shell/hooks.tsx';
import { createArrangeInLayers } from '../arrange/layers.ts';
import { layeredEngine } from '../arrange/layeredEngine.tsx';
import { Diagram, type DiagramHandle } from '../canvas/Diagram.tsx';
import { bringToFront } from './canvasInFront.ts';
import { createDiagramActions } from './diagramActions.ts';
import { createContentSelector, getOptionsOfDiagram } from './diagramContent.ts';
import './diagramPage.css';
import { ZoomBar } from './ZoomBar.tsx';

/** The diagram in front: the model's own, or a diagram view's. */
export const DiagramPage = () => {
  const diagramId = useWindowState((state) => getShownDiagram(state).diagramId);
  const modelId = useWindowState(({ mainModel }) => mainModel.id);
  // The key makes React mount a fresh component for another model or diagram, so the handle and
  // the remembered view of the previous one cannot carry over.
  return <DiagramOf key={`${modelId} ${diagramId}`} diagramId={diagramId} />;
};

const arrangeInLayers = createArrangeInLayers(layeredEngine);

const DiagramOf = ({ diagramId }: { readonly diagramId: Id | undefined }) => {
  const dispatch = useWindowDispatch();
  // One selector per diagram; without the memo each render would hand the hook a new function.
  const content = useWindowState(useMemo(() => createContentSelector(diagramId), [diagramId]));
  const selection = useWindowState((state) => getDiagramSelection(state.selection));
  const boxesToFit = useWindowState(({ layout }) => layout.expandCollections);
  const showsLineNames = useWindowState(
    ({ layout }) => getOptionsOfDiagram(layout, diagramId)['showRelationshipNames'] === true,
  );
  const view = useWindowState(({ sight }) => getView(sight, diagramId));
  const [handle, setHandle] = useState<DiagramHandle>();
  const actions = useMemo(
    () => createDiagramActions({ dispatch, diagramId, onPickColor: () => {} }),
    [dispatch, diagramId],
  );

  // Keeps the view from the first render, as useRef ignores its argument afterwards. Later zooming
  // therefore does not alter what getReady restores.
  const lastView = useRef(view);
  // Reads the view through the ref and so needs no dependencies, which keeps the callback the same
  // across renders.
  const getReady = useCallback((ready: DiagramHandle) => {
    ready.setView(lastView.current);
    setHandle(ready);
  }, []);
  // The cleanup that bringToFront returns becomes the cleanup of the effect. It compares by
  // identity, so a page that leaves late does not remove its successor.
  useEffect(() => handle && bringToFront({ ...handle, arrangeInLayers }), [handle]);
  useEffect(() => {
    // The import is dynamic, so the bench module is loaded in this mode alone.
    if (import.meta.env.MODE === 'measuring' && handle) {
      void import('../canvas/bench.tsx').then(({ installDiagramBench }) => installDiagramBench(handle));
    }
  }, [handle]);

  return (
    <div className="diagram-page">
      <Diagram
        label="Diagram"
        describeBox={describeBox}
        content={content}
        selection={selection}
        actions={actions}
        isPointerMode
        showsLineNames={showsLineNames}
        {...(boxesToFit && { boxesToFit })}
        onReady={getReady}
      />
      <ZoomBar zoom={view.zoom} />
    </div>
  );
};

/**
 * One field and two relationships read as "1 field, 2 relationships"; zero takes the plural.
 */
const describeBox = ({ fields, relationships }: { readonly fields: number; readonly relationships: number }): string =>
  `${fields} ${fields === 1 ? 'field' : 'fields'}, ${relationships} ${relationships === 1 ? 'relationship' : 'relationships'}`;
