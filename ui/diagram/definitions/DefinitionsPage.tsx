/*
 * Draws the definitions of the main model by turning them into entities and handing them to the
 * same canvas component that takes any diagram content. State flows one way: selectors read the
 * window state, the content is made from it, and what a person does comes back through actions
 * that dispatch to the store. Paths need care, since the model and the diagram name the same
 * definition differently, so they are translated where one meets the other. Definitions without a
 * box get one by a dispatch after rendering, which leads to another render with the boxes in
 * place.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { checkFeature } from '../../../config/features/features.ts';
import { findText, getTargetText } from '../../../config/texts/getText.ts';
import { toItemOfDiagram, showDefinitionsAsEntities } from '../../../diagrams/definitions/asEntities.ts';
import { hasUnplacedDefinitions } from '../../../diagrams/definitions/placeDefinitions.ts';
import { isSwitchedOn } from '../../../diagrams/layout/displayOptions.ts';
import { createContentReader } from '../../../diagrams/scene/diagramContent.ts';
import { getColorText } from '../../../diagrams/scene/sceneBoxes.ts';
import type { Id } from '../../../model/ids.ts';
import type { Point } from '../../../model/layout.ts';
import { addFieldOrImport } from '../../browser/menus/importFields.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import { getDefinitionsRoot, getSelectionAmongDefinitions } from '../../editing/diagramViews/onDefinitionsDiagram.ts';
import { isGrabbed } from '../../editing/diagramViews/sight.ts';
import { getDiagramSelection } from '../../editing/selection/selectObjects.ts';
import { getOpenInNewTabName } from '../../editing/tabs/tabTexts.ts';
import { useWindowState, useWindowStore, useWording } from '../../frame/hooks.tsx';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';
import { Diagram, type DiagramHandle } from '../canvas/Diagram.tsx';
import type { DiagramTexts } from '../canvas/texts.ts';
import { BoxColorPicker } from '../page/BoxColorPicker.tsx';
import { createDiagramTexts } from '../page/diagramTexts.ts';
import { useRevealSelected } from '../page/useRevealSelected.tsx';
import { useSight } from '../page/useSight.tsx';
import { ZoomBar } from '../page/ZoomBar.tsx';
import { addDefinitionBoxes } from './definitionBoxes.ts';
import { createDefinitionsActions } from './definitionsActions.ts';

/** The model's definitions as boxes, for the targets that draw them so. */
export const DefinitionsPage = () => {
  const modelId = useWindowState(({ mainModel }) => mainModel.id);
  // The key makes another model mount a new diagram, so that a picked box or a content reader of
  // the former model can't live on.
  return <DefinitionsDiagram key={modelId} />;
};

const DefinitionsDiagram = () => {
  const { dispatch, getState } = useWindowStore();
  const target = useWindowState(getTarget);
  const content = useContent();
  const { handle, zoom, onReady } = useSight<DiagramHandle>({ kind: 'definitions' });
  // Undefined while the colour picker is closed. Otherwise it holds all that the picker needs to
  // open: which box, and where.
  const [pickedBox, setPickedBox] = useState<{ readonly id: Id; readonly place: Point }>();
  const closePicker = useCallback(() => setPickedBox(undefined), []);
  const actions = useMemo(
    () =>
      createDefinitionsActions({
        dispatch,
        getState,
        // A box is named by the first step of its path, so the rest is dropped.
        onPickColor: ({ path: [id = ''] }, place) => setPickedBox({ id, place }),
      }),
    [dispatch, getState],
  );
  const texts = useMemo((): DiagramTexts => {
    const usual = createDiagramTexts(target);
    return {
      ...usual,
      diagram: getTargetText(target, 'CENTRAL_PANE___TAB_DEFINITIONS_DIAGRAM'),
      // Only the text of the open button differs here; every other button keeps its usual one.
      describeButton: (button, box) =>
        button === 'open' ? getOpenInNewTabName(target, 'field') : usual.describeButton(button, box),
    };
  }, [target]);
  const getReady = useCallback(
    (ready: DiagramHandle) =>
      onReady({
        ...ready,
        // Callers pass the path of a field in the model, but the canvas knows only the entities
        // made from definitions. The state is read at the time of the call, so the handle needn't
        // be made anew after each edit.
        editNameAt: (path) => {
          const state = getState();
          return ready.editNameAt(
            toItemOfDiagram(state.mainModel, { category: 'field', path }, getDefinitionsRoot(state)).path,
          );
        },
      }),
    [onReady, getState],
  );
  useRevealSelected(handle, getSelectionAmongDefinitions);

  // These are hook calls inside an object, so they must run on every render and in the same order:
  // no condition or early return may come before them.
  const shown = {
    selection: useWindowState((state) => getDiagramSelection(getSelectionAmongDefinitions(state))),
    isPointerMode: useWindowState((state) => !isGrabbed(state, { kind: 'definitions' })),
    groundColor: useWindowState(({ layout }) => getColorText(layout.erdBackgroundColor)),
    sketchyZoom: useWindowState(({ options }) => options.general.sketchyErdZoomLevel),
    boxesToFit: useWindowState(({ layout }) => layout.expandCollections) ?? [],
    showsLineNames: !isSwitchedOn(content.displayOptions, 'hideErdRelationshipsNames'),
  };
  return (
    <div className="diagram-page">
      <Diagram {...shown} texts={texts} content={content} actions={actions} onReady={getReady} />
      {!content.model.collections?.length && content.annotations.length === 0 && <NoDefinitions />}
      <ZoomBar zoom={zoom} />
      {pickedBox && <BoxColorPicker {...pickedBox} diagramId={undefined} onClose={closePicker} />}
    </div>
  );
};

const useContent = () => {
  const { dispatch } = useWindowStore();
  // One reader lasts as long as the component is mounted, instead of a new one for each render.
  const readContent = useMemo(() => createContentReader(undefined), []);
  const content = useWindowState((state) => readContent(showDefinitionsAsEntities(getDiagramSource(state))));
  // Gives the model itself rather than true. If an edit leaves definitions without a box, the
  // model is another object and the effect below runs again, whereas true would stay true and the
  // effect would not.
  const unplacedIn = useWindowState((state) => hasUnplacedDefinitions(getDiagramSource(state)) && state.mainModel);
  useEffect(() => {
    if (unplacedIn) void dispatch(addDefinitionBoxes);
  }, [dispatch, unplacedIn]);

  // Without relationships there is nothing to draw from a row.
  const isJoinable = useWindowState(joinsDefinitions);
  const { displayOptions } = content;
  // Memoized, so the options stay the same object until the display options change.
  const withoutHandles = useMemo(() => ({ ...displayOptions, hideDragHandles: true }), [displayOptions]);
  return isJoinable ? content : { ...content, displayOptions: withoutHandles };
};

/**
 * Depends on the target alone: where it has the feature, handles are offered even before the first
 * relationship exists.
 */
const joinsDefinitions = (state: WindowState): boolean =>
  checkFeature(getTarget(state), 'relationships.definitionRelationships');

/**
 * Shown only when there are neither entities nor annotations, so a single note is enough to hide
 * it. With an empty root path there is no place to add a field to, and the text stands without its
 * button.
 */
const NoDefinitions = () => {
  const { dispatch } = useWindowStore();
  const wording = useWording();
  const path = useWindowState(getDefinitionsRoot);
  return (
    <div className="empty-diagram">
      <p>{getTargetText(wording, 'DEFINITIONS___EMPTY_DIAGRAM')}</p>
      {path.length > 0 && (
        <button type="button" className="button" onClick={() => dispatch(addFieldOrImport({ path, placing: 'add' }))}>
          {findText(wording, 'MAIN_MENU___ADD_ATTRIBUTE')}
        </button>
      )}
    </div>
  );
};
