/*
 * Lets a person choose one field of the entity that the property's keys belong to, and stores the
 * whole path to it. The stored value is turned into a path first, whether it is a list or a single
 * id, and the name shown comes from the item at its end. Before the picker opens, the fields that
 * mustn't be chosen are gathered.
 */
import type { Id, IdPath } from '../../../model/ids.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { fieldPicker, getDisabledItems } from '../../frame/fieldPicker/fieldPicker.ts';
import { getItemName, getShownName } from '../itemNames.ts';
import { getEntityOfKeys } from '../owner.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ChosenInput } from './ChosenInput.tsx';

/** One field of an entity: the model keeps the path to it. */
export const FieldInput = (props: InputProps) => {
  const { owner, descriptor, value, onChange } = props;
  const { model } = usePane().selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const dispatch = useWindowDispatch();
  const { fieldName = '', fieldKeyword = '', disabledItemStrategy = [] } = descriptor;
  const path = toPath(value);
  // Without an entity there are no fields to offer, so canChoose is then false.
  const entityId: Id = getEntityOfKeys(owner, fieldKeyword);
  // Only a path of two or more ids can lead to a field. A single id is named directly by
  // getItemName.
  const field = path.length > 1 ? getItemByPath(model, path) : undefined;
  // A path whose field was deleted names nothing.
  const [onlyId = ''] = path.length === 1 ? path : [];
  const name = field ? getShownName(field, displayName) : getItemName(model, onlyId, displayName);

  const choose = async () => {
    const chosenIds = path.slice(-1);
    // A field can't refer to itself, and some properties can't have the field that another one has.
    const taken = disabledItemStrategy
      .filter(({ type }) => type === 'chosenAs')
      .flatMap(({ parameters = [] }) => parameters.flatMap((keyword) => toPath(owner.values[keyword]).slice(-1)));
    // Only last ids are compared, both for the field itself and for those chosen in other
    // properties: a stored ['e1', 'f1'] blocks 'f1'.
    const ownIds = getReferenceRootPath(model, owner.selected.path).slice(-1);
    const disabledItems = [
      ...getDisabledItems({ disabledItemStrategy }),
      { type: 'fields', parameters: [...ownIds, ...taken] },
    ];
    const request = { title: fieldName, entityIds: [entityId], chosenIds, isMultiple: false, disabledItems };
    const paths = await dispatch(openDialog(fieldPicker, request));
    // Stores the full path, unlike an input that keeps just an id. Removing stores undefined.
    if (paths?.[0]) onChange(paths[0]);
  };
  return (
    <ChosenInput
      {...props}
      text={name}
      isChosen={path.length > 0}
      canChoose={Boolean(entityId)}
      onChoose={choose}
      onRemove={() => onChange(undefined)}
    />
  );
};

/**
 * A single id such as 'e1' becomes ['e1'], and an empty one becomes an empty path, which counts as
 * nothing chosen.
 */
const toPath = (value: unknown): IdPath =>
  Array.isArray(value) ? value.map(String) : [textOrEmpty(value)].filter(Boolean);
