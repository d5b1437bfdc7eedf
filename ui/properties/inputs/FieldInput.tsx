import { getText } from '../../../config/texts/getText.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { fieldPicker } from '../../frame/fieldPicker/fieldPicker.ts';
import { getItemName, getShownName } from '../itemNames.ts';
import { getEntityOfKeys } from '../owner.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';

/** One field of an entity: the model keeps the path to it. */
export const FieldInput = ({ owner, descriptor, value, inputId, isDisabled, tooltip, onChange }: InputProps) => {
  const { target, model } = usePane().selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const dispatch = useWindowDispatch();
  const { fieldName = '', fieldKeyword = '', disabledItemStrategy: disabledItems } = descriptor;
  const path: IdPath = Array.isArray(value) ? value.map(String) : [textOrEmpty(value)].filter(Boolean);
  const entityId: Id = getEntityOfKeys(owner, fieldKeyword);
  const field = path.length > 1 ? getItemByPath(model, path) : undefined;
  const name = field ? getShownName(field, displayName) : getItemName(model, path.at(-1) ?? '', displayName);
  const chooseText = `${getText(target, 'MODAL_WINDOW___CHOOSE')} ${fieldName.toLowerCase()}`;

  const choose = async () => {
    const chosenIds = path.slice(-1);
    const request = { title: fieldName, entityIds: [entityId], chosenIds, isMultiple: false, disabledItems };
    const paths = await dispatch(openDialog(fieldPicker, request));
    if (paths?.[0]) onChange(paths[0]);
  };
  return (
    <span className="values">
      <input id={inputId} className="input" title={name || tooltip} value={name} readOnly disabled={isDisabled} />
      {path.length > 0 && (
        <ToolButton
          icon="x"
          text={getText(target, 'TOOLTIPS___DELETE')}
          isDisabled={isDisabled}
          onPress={() => onChange(undefined)}
        />
      )}
      <ToolButton
        icon="ellipsis"
        text={chooseText}
        isDisabled={isDisabled || !entityId}
        onPress={() => void choose()}
      />
    </span>
  );
};
