/*
 * Draws one diagram without the rest of the application, and keeps its model, layout and selection
 * in React state. The diagram reports what a person does through `actions`, which change this
 * state, and the new content goes back into the diagram. Many of these reports are also added to
 * `told`, a list that tests read through `diagramTrial` on the global object. That object appears
 * once the diagram is ready, so tests have to wait for it.
 */
import '@fontsource-variable/ibm-plex-sans';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import { useCallback, useMemo, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { builtInRegistry, getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Model } from '../../model/model.ts';
import { installDiagramBench } from '../../ui/diagram/canvas/bench.tsx';
import type { DiagramActions } from '../../diagrams/actions.ts';
import { Diagram, type DiagramHandle } from '../../ui/diagram/canvas/Diagram.tsx';
import { changeBoxes, moveLayoutBoxes } from '../../diagrams/layout/boxes.ts';
import { toScreen } from '../../diagrams/view.ts';
import type { ErdLayout, Point } from '../../model/layout.ts';
import { createDiagramTexts } from '../../ui/diagram/page/diagramTexts.ts';
import { getRowOffset, headerHeight, rowHeight } from '../../diagrams/scene/boxGeometry.ts';
import { noSelection, type DiagramSelection } from '../../diagrams/scene/highlights.ts';
import { createModelReader } from '../../diagrams/scene/modelReader.ts';
import { createLargeModel } from '../largeModel.ts';
import { shopLayout, shopModel } from './shopModel.ts';

/** Shows a single diagram on the page: with `?entities=800`, a model of that size, otherwise a small shop. */
const settings = new URLSearchParams(location.search);
/**
 * Without the setting this is 0, and a word gives NaN: neither is above 0, so both show the shop.
 */
const entityCount = Number(settings.get('entities') ?? 0);
const sample = entityCount > 0 ? createLargeModel(entityCount) : { model: shopModel, layout: shopLayout };

const target = getConfigsByTarget(builtInRegistry, 'MONGODB');
if (!target) throw new Error('The target of the samples is missing');

const texts = createDiagramTexts(target);

declare global {
  /** For tests: all events of the diagram, and the positions of items in the window. */
  var diagramTrial:
    | {
        readonly told: unknown[];
        readonly find: (boxId: string, row?: number) => Point;
        readonly rename: (entityId: string, name: string) => void;
        readonly close: () => void;
      }
    | undefined;
}

const told: unknown[] = [];

/**
 * Gives a point that a test can click: the middle of the header, or of a row if one is given, 70
 * units from the left edge of the box. The view turns it into a place within the pane, and the
 * pane's own place is added to get one in the window. It has to be asked again after the diagram
 * was moved or zoomed.
 */
const findIn =
  (diagram: DiagramHandle) =>
  (boxId: string, row?: number): Point => {
    const box = diagram.getScene().boxes.find(({ id }) => id === boxId);
    if (!box) throw new Error(`There is no box "${boxId}"`);
    const top = row === undefined ? headerHeight / 2 : getRowOffset(box, row) + rowHeight / 2;
    const { x, y } = toScreen(diagram.getView(), { x: box.x + 70, y: box.y + top });
    const { left, top: paneTop } = diagram.getPlace();

    return { x: x + left, y: y + paneTop };
  };

const Trial = () => {
  const [model, setModel] = useState<Model>(sample.model);
  const [layout, setLayout] = useState<ErdLayout>(sample.layout);
  const [selection, setSelection] = useState<DiagramSelection>(noSelection);

  // Made once for the life of the component. That works because all changes start from the
  // `before` they are given, not from a model or layout of the first rendering.
  const actions = useMemo<DiagramActions>(() => {
    const record =
      (name: string) =>
      (...values: readonly unknown[]): void =>
        void told.push([name, ...values]);

    return {
      onSelect: ({ category, path }, { isAdditive }) => {
        const [id = ''] = path;
        // The order of the checks matters. The model clears the selection, then a path with more
        // than one id is taken as a field, and only then do relationships and boxes follow. Adding
        // keeps only what is of the same kind: a field added to selected boxes replaces them.
        // Relationships are always selected alone.
        setSelection((before) => {
          if (category === 'model') return noSelection;
          if (path.length > 1)
            return { ...noSelection, fieldPaths: [...((isAdditive && before.fieldPaths) || []), path] };
          if (category === 'relationship') return { ...noSelection, relationshipIds: [id] };
          return { ...noSelection, itemIds: isAdditive ? [...before.itemIds, id] : [id] };
        });
      },
      onSelectBoxes: (itemIds) => {
        record('onSelectBoxes')(itemIds);
        setSelection({ ...noSelection, itemIds });
      },
      onMoveBoxes: (move) => {
        setLayout((before) => moveLayoutBoxes(before, move.boxes));
        record('onMoveBoxes')(move);
      },
      onResizeBoxes: (changes) => {
        record('onResizeBoxes')(changes);
        setLayout((before) => changeBoxes(before, new Map(changes.map((change) => [change.id, change]))));
      },
      // Sizes that the diagram works out itself change the layout, but aren't told.
      onFitBoxes: (sizes) => setLayout((before) => changeBoxes(before, new Map(sizes.map((size) => [size.id, size])))),
      // Everything in the report except for the relationship's id becomes its new line style, in
      // place of the whole former one.
      onReshapeLine: ({ relationshipId, ...quorvelanStyles }) => {
        record('onReshapeLine')(relationshipId);
        setModel((before) => ({
          ...before,
          relationships: before.relationships?.map((each) =>
            each.id === relationshipId ? { ...each, quorvelanStyles } : each,
          ),
        }));
      },
      onToggleRow: (key, isExpanded) =>
        setLayout((before) => {
          // The key is taken out first in either case, so collapsing a row twice doesn't list it
          // twice.
          const others = before.collapsedNodes?.filter((each) => each !== key) ?? [];
          return { ...before, collapsedNodes: isExpanded ? others : [...others, key] };
        }),
      onRename: ({ path }, name) => {
        record('onRename')(path, name);
        // Only entities get the new name. The path of a field joins to something like
        // “orders,orders.note”, which is no entity's id, so its renaming is told but changes
        // nothing.
        setModel((before) => ({
          ...before,
          collections: before.collections?.map((each) =>
            each.id === path.join() ? { ...each, collectionName: name } : each,
          ),
        }));
      },
      onConnect: record('onConnect'),
      nameEnds: () => ['Primary key', 'Foreign key'],
      canReferToOwnTable: () => false,
      // A field can't go into itself or its own children: their paths begin with all ids of its
      // path. “Inside” is allowed only for a whole entity, whose path has one id.
      canDropField: ({ path, targetPath, position }) =>
        !path.every((id, place) => targetPath[place] === id) && (position !== 'inside' || targetPath.length === 1),
      onDropField: record('onDropField'),
      onOpen: record('onOpen'),
      onContextMenu: record('onContextMenu'),
      onPressButton: record('onPressButton'),
      onFailure: record('onFailure'),
      onView: () => {},
      onDragFromOutside: () => undefined,
    };
  }, []);
  // Depends on the model and the layout alone, so a new selection doesn't make the diagram take in
  // new content.
  const content = useMemo(
    () => ({
      model,
      boxes: layout.erd,
      annotations: layout.decorativeSymbols,
      containerBoxes: layout.buckets,
      collapsedNodes: layout.collapsedNodes ?? [],
      reader: createModelReader({ target, model, display: { displayName: 'business' } }),
      erdConfig,
    }),
    [model, layout],
  );
  // Stays the same function between renderings, as `actions` never changes. `page` is assigned
  // further down, but is only read when a test calls `close`.
  const getReady = useCallback(
    (stage: DiagramHandle) => {
      installDiagramBench(stage);
      const rename = (id: string, name: string): void => actions.onRename({ category: 'collection', path: [id] }, name);
      globalThis.diagramTrial = { told, find: findIn(stage), rename, close: () => page?.unmount() };
      // Fitting is left to the next frame, after this callback has returned.
      requestAnimationFrame(stage.fit);
    },
    [actions],
  );

  return (
    <Diagram
      texts={texts}
      content={content}
      selection={selection}
      actions={actions}
      isPointerMode={settings.get('mode') !== 'pan'}
      showsLineNames={settings.has('names')}
      onReady={getReady}
    />
  );
};

const root = document.getElementById('root');
/**
 * Without a root element this is null, and nothing is drawn.
 */
const page = root && createRoot(root);
page?.render(<Trial />);
