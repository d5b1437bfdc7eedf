/*
 * Lets a person choose an entity in the field picker and stores its id alone. The name shown is
 * looked up in the model at each render, so a renamed entity needs no change here. The title adds
 * the container's name in front, which tells apart entities that are called alike.
 */
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { fieldPicker } from '../../frame/fieldPicker/fieldPicker.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { getItemName } from '../itemNames.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ChosenInput } from './ChosenInput.tsx';
import { offerEntities } from './offerEntities.ts';

/** Any entity of the model: there are thousands, and those of two containers may be called alike. */
export const EntityInput = (props: InputProps) => {
  const { descriptor, value, onChange } = props;
  const { target, model } = usePane().selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const dispatch = useWindowDispatch();
  const { fieldName = '' } = descriptor;
  const id: Id = textOrEmpty(value);
  const name = id && getItemName(model, id, displayName);
  // Goes from the id to the entity and from its bucketId to the container. If either step finds
  // nothing, the title is the name alone.
  const container = indexById(model.buckets).get(indexById(model.collections).get(id)?.bucketId ?? '');
  const place = container ? `${getItemName(model, container.id, displayName)}.${name}` : name;

  const choose = async () => {
    const offer = offerEntities({ target, model, displayName });
    const request = { ...offer, title: fieldName, chosenIds: id ? [id] : [], isMultiple: false };
    const paths = await dispatch(openDialog(fieldPicker, request));
    // The picker answers with paths, and the first id of the first path is what is stored. Without
    // an answer the value stays as it is.
    if (paths?.[0]) onChange(paths[0][0]);
  };
  return (
    <ChosenInput
      {...props}
      text={name}
      title={place}
      isChosen={id !== ''}
      onChoose={choose}
      onRemove={() => onChange('')}
    />
  );
};
