import { setBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeDiagramView } from '../../../model/layoutLists.ts';
import { findSuperclassOfLine } from '../../../modelling/pane/diagramRelationships.ts';
import { changeLayout } from '../../store/layout.ts';
import { relationshipReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';

interface StyleChange {
  readonly relationshipId: Id;
  /** "type", "thickness", "color" or "autoPositioning". */
  readonly fieldKeyword: string;
  readonly value: unknown;
  /** The diagram view in which alone the line should look like that. */
  readonly diagramId?: Id | undefined;
}

/** Changes how the line of a relationship is drawn: on the model's diagram, or in one diagram view. */
export const changeRelationshipStyleBlockProperty = ({
  relationshipId: id,
  fieldKeyword,
  value,
  diagramId,
}: StyleChange): Thunk =>
  function changeRelationshipStyleBlockPropertyAction(dispatch, getState) {
    const relationship = indexById(getState().mainModel.relationships).get(id);
    if (!relationship) return;

    const { quorvelanStyles } = relationship;
    if (!diagramId) {
      const styles = { id: getNewGuid(), ...quorvelanStyles, [fieldKeyword]: value };
      dispatch(relationshipReplaced({ ...relationship, quorvelanStyles: styles }));
      return;
    }
    dispatch(changeStyleInView({ relationshipId: id, fieldKeyword, value, diagramId }));
  };

/**
 * The same for the selected line of a superclass, or else for its stem, which stands for all of them. They are no items
 * of the model: the layout has their look.
 */
export const changeSubclassRelationshipBlockProperty = (
  superclassId: Id,
  { fieldKeyword, value, diagramId }: Omit<StyleChange, 'relationshipId'>,
): Thunk =>
  function changeSubclassRelationshipBlockPropertyAction(dispatch, getState) {
    const { mainModel, selection, layout } = getState();
    const [selectedId = ''] = selection.selectedObject.path;
    const id = findSuperclassOfLine(mainModel, selectedId) === superclassId ? selectedId : superclassId.repeat(2);
    if (diagramId) return dispatch(changeStyleInView({ relationshipId: id, fieldKeyword, value, diagramId }));

    const present = indexById(layout.options).get(id)?.['quorvelanStyles'] as object | undefined;
    const quorvelanStyles = { id: getNewGuid(), ...present, [fieldKeyword]: value };
    dispatch(changeLayout((now) => setBoxOptions(now, [id], { quorvelanStyles })));
  };

const changeStyleInView = ({
  relationshipId: id,
  fieldKeyword,
  value,
  diagramId,
}: StyleChange & { readonly diagramId: Id }): Thunk =>
  changeLayout((layout) =>
    changeDiagramView(layout, diagramId, ({ relationships = [], ...view }) => {
      const style = { ...indexById(relationships).get(id), id, [fieldKeyword]: value };
      return { ...view, relationships: [...relationships.filter((each) => each.id !== id), style] };
    }),
  );

/** Lets a line look in a diagram view as lines usually do. */
export const removeStyleInView = (relationshipId: Id, diagramId: Id): Thunk =>
  changeLayout((layout) =>
    changeDiagramView(layout, diagramId, ({ relationships = [], ...view }) => ({
      ...view,
      relationships: relationships.filter(({ id }) => id !== relationshipId),
    })),
  );
