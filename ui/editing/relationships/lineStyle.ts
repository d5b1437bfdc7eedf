import { setBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { pick } from '../../../model/objects.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { changeDiagramView } from '../../../model/layoutLists.ts';
import type { DiagramViewRelationshipStyle } from '../../../model/layout.ts';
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

/** Changes how the line of a relationship is drawn: everywhere, or in one diagram view. */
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
    dispatch(changeStyleInView({ relationshipId: id, fieldKeyword, value, diagramId }, getLineLook(relationship)));
  };

/** The same for the lines from a superclass to all its subclasses. They are no items of the model: the layout has their look. */
export const changeSubclassRelationshipBlockProperty = (change: StyleChange): Thunk => {
  const { relationshipId: id, fieldKeyword, value, diagramId } = change;
  if (diagramId) return changeStyleInView({ ...change, diagramId }, {});

  return changeLayout((layout) => {
    const present = indexById(layout.options).get(id)?.['quorvelanStyles'] as object | undefined;
    return setBoxOptions(layout, [id], { quorvelanStyles: { id: getNewGuid(), ...present, [fieldKeyword]: value } });
  });
};

const changeStyleInView = (
  { relationshipId: id, fieldKeyword, value, diagramId }: StyleChange & { readonly diagramId: Id },
  elsewhere: ReturnType<typeof getLineLook>,
): Thunk =>
  changeLayout((layout) =>
    changeDiagramView(layout, diagramId, ({ relationships = [], ...view }) => {
      const ofView = relationships.find((style) => style.id === id);
      const style = { ...elsewhere, ...ofView, id, [fieldKeyword]: value };
      return { ...view, relationships: [...relationships.filter((each) => each !== ofView), style] };
    }),
  );

/** What the first change of a line in a diagram view begins with: how it looks elsewhere. */
export const getLineLook = ({
  quorvelanStyles = {},
}: Pick<RelationshipRecord, 'quorvelanStyles'>): Omit<DiagramViewRelationshipStyle, 'id' | 'shape' | 'sides'> =>
  pick(quorvelanStyles, styleKeys);

const styleKeys = ['autoPositioning', 'color', 'thickness', 'type'];
