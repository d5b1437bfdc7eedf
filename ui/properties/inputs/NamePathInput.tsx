/*
 * Lets the user pick fields in a dialog and stores them as the names along their paths, not as
 * ids. The dialog returns paths of ids, which are translated with the model and the naming option
 * before changeNamePaths is dispatched. Removing goes the same way with an empty list.
 */
import { textOrEmpty } from '../../../model/objects.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { fieldPicker, getDisabledItems } from '../../frame/fieldPicker/fieldPicker.ts';
import { getShownName } from '../itemNames.ts';
import { getEntitiesOfKeys } from '../keyPartNames.ts';
import { changeNamePaths, getNamesOnPath } from '../namePaths.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ChosenInput } from './ChosenInput.tsx';

/** One field or several, kept by the names that lead to them. */
export const NamePathInput = (props: InputProps) => {
  const { owner, descriptor, value } = props;
  const { selection, diagramId } = usePane();
  const { model } = selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const dispatch = useWindowDispatch();
  const { fieldName = '', templateOptions } = descriptor;
  const text = textOrEmpty(value);
  // The entities whose fields the dialog offers. Without one there is nothing to pick, so choosing
  // is switched off.
  const entityIds = getEntitiesOfKeys(model, owner, descriptor);
  const change = (namePaths: readonly (readonly string[])[]) =>
    dispatch(changeNamePaths({ owner, descriptor, diagramId, previous: value, namePaths }));

  const choose = async () => {
    const request = {
      title: fieldName,
      entityIds,
      chosenIds: [],
      isMultiple: templateOptions?.multiple ?? false,
      disabledItems: getDisabledItems(descriptor),
    };
    const paths = await dispatch(openDialog(fieldPicker, request));
    // No result leaves the stored value alone. An empty list is still a result and passes through
    // change, just as removing does.
    if (paths) change(paths.map((path) => getNamesOnPath(model, path, (item) => getShownName(item, displayName))));
  };
  return (
    <ChosenInput
      {...props}
      text={text}
      canChoose={entityIds.length > 0}
      onChoose={choose}
      onRemove={() => change([])}
    />
  );
};
