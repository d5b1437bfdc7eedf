/*
 * Draws the bars that float at the selected node or line of a graph, with buttons that dispatch
 * edits to the store. Choices with several values open in a popup, which can apply the pick to the
 * selected thing alone or to all of its kind. The bars keep no state of the graph: what is pressed
 * or disabled follows from the node, the edge and the store. Whether the property box is open is
 * decided by the page.
 */
import { useId, useState, type ReactNode } from 'react';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { getTargetText, type TextKey } from '../../../config/texts/getText.ts';
import type { Edge, Graph, SceneNode } from '../../../diagrams/graph/graph.ts';
import type { Id } from '../../../model/ids.ts';
import { getBoxSettings } from '../../editing/diagramViews/boxSettings.ts';
import { changeLineThickness, reverseRelationship, toggleRecursiveRelationship } from '../../editing/graphs/edges.ts';
import { changeCircleSize, changeNodeColor, toggleNodePin, type Nodes } from '../../editing/graphs/editGraph.ts';
import { ColorPalette } from '../../frame/colors/ColorPalette.tsx';
import { readColor } from '../../../model/color.ts';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import { Check } from '../../look/Check.tsx';
import { Icon, type IconName } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import type { Thunk } from '../../store/store.ts';

interface BarProps {
  readonly graph: Graph;
  /**
   * Undefined for the model's own graph; edits of looks then go to that one.
   */
  readonly diagramId: Id | undefined;
  /** Whether the property box is open. */
  readonly isOpen: boolean;
  readonly onToggleOpen: () => void;
}

/** The buttons above the selected node. */
export const NodeBar = ({
  graph,
  diagramId,
  isOpen,
  onToggleOpen,
  node,
  onConnect,
}: BarProps & { readonly node: SceneNode; readonly onConnect: () => void }) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const color = useWindowState((state) => getBoxSettings(state, node.id, diagramId)['color']);
  // The selected node is named even when the edit is for all, and the flag decides how far the
  // edit reaches. Pinning passes false, as it has no popup to ask in.
  const getNodes = (isForAll: boolean): Nodes => ({ ids: [node.id], isForAll, diagramId });
  // Turns off the button that would add a relationship to the model. Views cannot be joined at
  // all, so it is off for them too.
  const isLocked = useWindowState(isOnlyShown);
  // The buttons hint at the sizes instead of showing them to scale: each is 5 pixels wider than
  // the one before, starting at 30, and more opaque. With five sizes the opacity would go from 0.6
  // to 1.
  const { sizes } = erdConfig.graphDefaultData;

  return (
    <div className="floating graph-bar" role="group" aria-label={node.title}>
      <ToolButton
        icon="link2"
        text={getTargetText(wording, 'TOOLTIPS___ADD_RELATIONSHIP')}
        isDisabled={node.category === 'view' || isLocked}
        onPress={onConnect}
      />
      <Choices icon="pipette" text="TOOLTIPS___CHANGE_COLOR" objects="MODAL_WINDOW___CONTAIN_COLLECTIONS">
        {(choose) => (
          <ColorPalette
            colors={erdConfig.collectionBoxColors.colorPickerOptions}
            color={readColor(color)}
            onChoose={(chosen) =>
              choose((isForAll) => changeNodeColor(getNodes(isForAll), chosen ? { hex: chosen.hex } : {}))
            }
          />
        )}
      </Choices>
      <Choices icon="circleDot" text="TOOLTIPS___CHANGE_SIZE" objects="MODAL_WINDOW___CONTAIN_COLLECTIONS">
        {(choose) => (
          <div className="graph-sizes">
            {sizes.map((size, index) => (
              <button
                type="button"
                key={size}
                title={String(size)}
                aria-label={String(size)}
                aria-pressed={size === node.width}
                style={{
                  width: 30 + 5 * index,
                  height: 30 + 5 * index,
                  opacity: 0.5 + (0.5 * (index + 1)) / sizes.length,
                }}
                onClick={() => choose((isForAll) => changeCircleSize(getNodes(isForAll), size))}
              />
            ))}
          </div>
        )}
      </Choices>
      <ToolButton
        icon="pin"
        text={getTargetText(wording, 'TOOLTIPS___PIN_NODE')}
        isPressed={node.isPinned}
        onPress={() => dispatch(toggleNodePin(getNodes(false)))}
      />
      <ToolButton
        icon="fileText"
        text={getTargetText(wording, 'TOOLTIPS___SHOW_PROPERTIES')}
        isPressed={isOpen}
        isDisabled={graph.showsAllPropertyBoxes}
        onPress={onToggleOpen}
      />
    </div>
  );
};

/**
 * The popup draws each as a bar of 2 + 2 * size pixels, so 4, 6, 8 and 10, which are easier to
 * tell apart than the true widths.
 */
const lineSizes = [1, 2, 3, 4];

/** The buttons above the middle of the selected line. */
export const EdgeBar = ({ graph, diagramId, isOpen, onToggleOpen, edge }: BarProps & { readonly edge: Edge }) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const { id, relationship } = edge;
  // An arrow at the far end marks a line between entities. Other lines can be neither reversed nor
  // made thicker.
  const joinsEntities = edge.marks[1] === 'arrow';
  // A relationship of an entity with itself is drawn either as a loop at one node or as a line
  // between two. The ends of the edge tell which, and so whether the button offers to expand or to
  // contract it. Reversing would mean nothing there, so that button gives way to this one.
  const isLoop = edge.from === edge.to;
  // Reversing changes the relationship in the model, so it is off where the model is only shown.
  const isLocked = useWindowState(isOnlyShown);

  return (
    <div className="floating graph-bar" role="group" aria-label={edge.name}>
      {relationship?.parentCollection === relationship?.childCollection ? (
        <ToolButton
          icon={isLoop ? 'chevronsUpDown' : 'chevronsDownUp'}
          text={getTargetText(
            wording,
            isLoop
              ? 'GRAPH_VIEW___EXPAND_RECURSIVE_RELATIONSHIP_TOOLTIP'
              : 'GRAPH_VIEW___CONTRACT_RELATIONSHIP_TOOLTIP',
          )}
          onPress={() => dispatch(toggleRecursiveRelationship(id, diagramId))}
        />
      ) : (
        <ToolButton
          icon="arrowLeftRight"
          text={getTargetText(wording, 'GRAPH_VIEW___REVERSE_RELATIONSHIP_TOOLTIP')}
          isDisabled={!joinsEntities || isLocked}
          onPress={() => dispatch(reverseRelationship(id))}
        />
      )}
      {joinsEntities && (
        <Choices icon="equal" text="GRAPH_VIEW___LINE_THICKNESS_TOOLTIP" objects="PROPERTIES_PANE___RELATIONSHIP">
          {(choose) => (
            <div className="graph-thicknesses">
              {lineSizes.map((size) => (
                <button
                  type="button"
                  key={size}
                  aria-label={String(size)}
                  aria-pressed={size === edge.width}
                  onClick={() => choose((isForAll) => changeLineThickness(isForAll ? undefined : id, size))}
                >
                  <span style={{ height: 2 + 2 * size }} />
                </button>
              ))}
            </div>
          )}
        </Choices>
      )}
      <ToolButton
        icon="fileText"
        text={getTargetText(wording, 'GRAPH_VIEW___LINE_PROPERTIES_TOOLTIP')}
        isPressed={isOpen}
        isDisabled={graph.showsAllPropertyBoxes || !graph.getPropertyBox(id)}
        onPress={onToggleOpen}
      />
    </div>
  );
};

interface ChoicesProps {
  readonly icon: IconName;
  /**
   * A key, not the text itself: it is looked up in the wording when drawn, for both the tooltip
   * and the accessible label.
   */
  readonly text: TextKey;
  /** The kind of objects that the choice can be applied to at once. */
  readonly objects: TextKey;
  /**
   * The content gets a function to call with the pick. It passes no finished edit but a way to
   * make one, because only the popup knows whether the edit is for all.
   */
  readonly children: (choose: (getEdit: (isForAll: boolean) => Thunk) => void) => ReactNode;
}

/** A button with a popup, whose choice is for the selected thing or for all of its kind. Choosing closes it. */
const Choices = ({ icon, text, objects, children }: ChoicesProps) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  // Ties the button to its popup, which the browser opens and closes by this id. Several popups
  // stand in one bar, so each needs its own.
  const id = useId();
  // Goes back to false whenever the popup opens or closes, so that a choice for all is never
  // carried over to the next visit by accident.
  const [isForAll, setForAll] = useState(false);
  const label = getTargetText(wording, text);

  return (
    <>
      <button type="button" className="tool" title={label} aria-label={label} popoverTarget={id}>
        <Icon name={icon} />
      </button>
      <div id={id} popover="auto" className="menu color-popup graph-popup" onToggle={() => setForAll(false)}>
        {children((getEdit) => {
          // The edit is made only now, with the check box as it stands. A line's thickness for
          // all, for example, is then changed with no id given.
          dispatch(getEdit(isForAll));
          document.getElementById(id)?.hidePopover();
        })}
        <Check
          label={getTargetText(wording, 'MODAL_WINDOW___APPLY_TO_ALL_IN_MODEL', {
            objects: getTargetText(wording, objects),
          })}
          value={isForAll}
          onChange={setForAll}
        />
      </div>
    </>
  );
};
