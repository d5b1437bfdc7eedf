/*
 * Renders one Diagram on a bare page and plays the part of the application around it. Model,
 * layout and selection are React state. The diagram reports what the user does through the actions
 * object, whose handlers either write a changed copy into that state or put the call as text into
 * a hidden output element. The new state flows back as content and selection, so the diagram shows
 * a move or a rename only because the page has taken it over. The query parameters entities, mode
 * and names choose the sample and two of the diagram's settings.
 */
import '@fontsource-variable/ibm-plex-sans';
import '../../look/tokens.css';
import '../../look/components.css';
import { useCallback, useMemo, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Model } from '../../../model/model.ts';
import { installDiagramBench } from '../canvas/bench.tsx';
import type { DiagramActions } from '../canvas/actions.ts';
import { Diagram, type DiagramHandle } from '../canvas/Diagram.tsx';
import { moveCollections, resizeCollection } from '../layout/boxes.ts';
import type { ErdLayout } from '../layout/record.ts';
import { noSelection, type DiagramSelection } from '../scene/highlights.ts';
import type { DiagramReader } from '../scene/scene.ts';
import { createSampleModel } from './sampleModel.ts';
import { shopLayout, shopModel } from './shopModel.ts';

/** A diagram alone on a page: `?entities=800` makes a model of that size, without it a small shop is shown. */
const settings = new URLSearchParams(location.search);
/**
 * Text that isn't a number gives NaN, and NaN > 0 is false, so `?entities=abc` shows the shop just
 * as a missing parameter or a 0 does.
 */
const entityCount = Number(settings.get('entities') ?? 0);
const sample = entityCount > 0 ? createSampleModel(entityCount) : { model: shopModel, layout: shopLayout };

const reader: DiagramReader = {
  getTitle: (item) => 'collectionName' in item ? (item as Entity).collectionName : (item as Container).name,
  getName: ({ name = '' }) => name,
  getType: ({ type }) => type,
  // A primary key that is also a foreign key shows as PK, since that is tested first. For the
  // rest, the last id of a relationship's flattened childField decides: [['orders', 'customerId']]
  // marks the field customerId with FK.
  getKeys: ({ field, relationships }) => {
    if (field.primaryKey) return 'PK';
    return relationships.some(({ childField }) => childField?.flat().at(-1) === field.id) ? 'FK' : '';
  },
  getChildren: ({ properties = [] }) => properties,
  isPrimaryKey: ({ primaryKey = false }) => primaryKey,
};

const describeBox = ({ fields, relationships }: { fields: number; relationships: number }): string =>
  `${fields} fields, ${relationships} relationships`;

const Trial = () => {
  const [model, setModel] = useState<Model>(sample.model);
  const [layout, setLayout] = useState<ErdLayout>(sample.layout);
  const [selection, setSelection] = useState<DiagramSelection>(noSelection);
  const [said, setSaid] = useState('');
  const handle = useRef<DiagramHandle>(undefined);

  // The handlers reach the state through setters, most with an updater function, and read no model
  // or layout of their own. That is why the empty dependency list is right: a handler that used
  // `layout` directly would keep the first one for good.
  const actions = useMemo<DiagramActions>(() => {
    // The text holds the name and the arguments as JSON, for instance `onOpen [...]`, and the next
    // call replaces it. A cyclic argument would make JSON.stringify throw.
    const say = (name: string) => (...values: readonly unknown[]): void => setSaid(`${name} ${JSON.stringify(values)}`);

    return {
      onSelect: ({ category, path }, { isAdditive }) => {
        const [id = ''] = path;
        // A new selection starts from noSelection, so picking a field drops the chosen boxes. An
        // additive pick keeps the former itemIds but no field or relationship: with ['a'] before,
        // adding b gives ['a', 'b'].
        setSelection((before) => {
          if (category === 'model') return noSelection;
          if (category === 'field') return { ...noSelection, fieldPath: path };
          if (category === 'relationship') return { ...noSelection, relationshipIds: [id] };
          return { ...noSelection, itemIds: isAdditive ? [...before.itemIds, id] : [id] };
        });
      },
      onSelectBoxes: (itemIds) => setSelection({ ...noSelection, itemIds }),
      onMoveBoxes: (move) => {
        setLayout((before) => moveCollections(before, move.boxes));
        say('onMoveBoxes')(move);
      },
      // The change is used twice: for the new size, and then as the one box for moveCollections,
      // which works on the resized layout.
      onResizeBox: (change) => setLayout((before) => moveCollections(resizeCollection(before, change), [change])),
      // All sizes go into one state update, where a resize starts from the result of the one
      // before. An empty list gives back the same layout object, so nothing changes.
      onFitBoxes: (sizes) => setLayout((before) => sizes.reduce(resizeCollection, before)),
      onReshapeLine: ({ relationshipId, ...quorvelanStyles }) =>
        setModel((before) => ({
          ...before,
          relationships: before.relationships?.map((each) => (each.id === relationshipId ? { ...each, quorvelanStyles } : each)),
        })),
      onToggleRow: (key, isExpanded) =>
        setLayout((before) => {
          // The key is taken out before it is perhaps added again, so it can't be listed twice:
          // collapsing a in ['a', 'b'] gives ['b', 'a'], and expanding it gives ['b'].
          const others = before.collapsedNodes?.filter((each) => each !== key) ?? [];
          return { ...before, collapsedNodes: isExpanded ? others : [...others, key] };
        }),
      // The joined path equals an entity's id if it has one part. A longer one, such as
      // 'orders,total', matches no entity by its plain id, and the names stay as they are.
      onRename: ({ path }, name) =>
        setModel((before) => ({
          ...before,
          collections: before.collections?.map((each) => (each.id === path.join() ? { ...each, collectionName: name } : each)),
        })),
      onConnect: say('onConnect'),
      onDropField: say('onDropField'),
      onOpen: say('onOpen'),
      onContextMenu: say('onContextMenu'),
      onPressButton: say('onPressButton'),
      onView: () => {},
      onDragFromOutside: () => false,
    };
  }, []);
  // A new selection or a new text in the output renders the page again but leaves this object the
  // same, so the diagram can tell that its content hasn't changed.
  const content = useMemo(
    () => ({
      model,
      boxes: layout.erd,
      annotations: layout.decorativeSymbols,
      containerBoxes: layout.buckets,
      collapsedNodes: layout.collapsedNodes ?? [],
      reader,
      erdConfig,
    }),
    [model, layout],
  );
  const getReady = useCallback((stage: DiagramHandle) => {
    handle.current = stage;
    installDiagramBench(stage);
    // The browser calls fit in the next frame without `stage` as its `this`, so fit has to work as
    // a detached function.
    requestAnimationFrame(stage.fit);
  }, []);

  return (
    <>
      <Diagram
        label="Diagram"
        describeBox={describeBox}
        content={content}
        selection={selection}
        actions={actions}
        isPointerMode={settings.get('mode') !== 'pan'}
        showsLineNames={settings.has('names')}
        onReady={getReady}
      />
      <output hidden>{said}</output>
    </>
  );
};

const root = document.getElementById('root');
if (root) createRoot(root).render(<Trial />);
