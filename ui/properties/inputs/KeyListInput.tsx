import { getText } from '../../../config/texts/getText.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getFieldNameHelper } from '../../../modelling/keys/keyFieldNames.ts';
import { openDialog } from '../../dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState } from '../../shell/hooks.tsx';
import { fieldPicker, getDisabledItems } from '../editors/fieldPicker.ts';
import { getShownName } from '../itemNames.ts';
import { getKeyList, type KeyList } from '../keyLists.ts';
import { getEntityOfKeys, type Owner } from '../owner.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../ToolButton.tsx';
import { useControlText } from '../useControlText.tsx';
import { KeyPartRow } from './KeyPartRow.tsx';

/** The fields of a key, in their order. Draws its own heading, since its rows take the whole width. */
export const KeyListInput = ({ owner, descriptor, value, isDisabled, tooltip, problem }: InputProps) => {
  const { target, model } = usePane().selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const dispatch = useWindowDispatch();
  const { fieldName = '', templateOptions, disableOrder } = descriptor;
  const list: KeyList = getKeyList(owner, descriptor, value);
  const most = templateOptions?.maxFields ?? Infinity;
  const hasOrder = !disableOrder && most > 1 && list.parts.length > 1;
  const addText = useControlText(owner, descriptor)('add');

  const entityIds = getEntityIds({
    model,
    owner,
    isOfContainer: descriptor.fieldType === 'bucketTagInput',
    keyword: descriptor.fieldKeyword,
  });
  const fields = entityIds.flatMap((id) => findOwner(model, id)?.properties ?? []);
  const nameOf = (keyId: Id): string =>
    getFieldNameHelper({ fields, keyId, model, nameOf: (item) => getShownName(item, displayName) }) ||
    getText(target, 'PROPERTIES_PANE___INCORRECT_KEY');

  const choose = async () => {
    const chosenIds = list.parts.map(({ id }) => id);
    const request = { title: addText, entityIds, chosenIds, isMultiple: most > 1, disabledItems: getDisabledItems(descriptor) };
    const paths = await dispatch(openDialog(fieldPicker, request));
    if (paths) dispatch(list.add(paths));
  };

  return (
    <div
      className="key-list"
      role="group"
      aria-label={fieldName}
      aria-invalid={Boolean(problem)}
      aria-describedby={problem?.id}
    >
      <div className="group-header" title={tooltip}>
        <span className="secondary name">{fieldName}</span>
        <ToolButton
          icon="plus"
          className="tool push"
          text={addText}
          isDisabled={isDisabled || list.parts.length >= most}
          onPress={() => void choose()}
        />
      </div>
      {list.parts.map((part, index) => (
        <KeyPartRow
          key={`${part.id} ${index}`}
          {...{ list, part, index, descriptor, isDisabled, hasOrder }}
          name={nameOf(part.id)}
        />
      ))}
    </div>
  );
};

const findOwner = (model: Model, id: Id): TreeItem | undefined =>
  indexById(model.collections).get(id) ?? indexById(model.views).get(id);

interface KeyPlace {
  readonly model: Model;
  readonly owner: Owner;
  readonly isOfContainer: boolean;
  readonly keyword: string | undefined;
}

/** A container's key is made of fields of all that is in it. */
const getEntityIds = ({ model, owner, isOfContainer, keyword = '' }: KeyPlace): readonly Id[] => {
  const bucketId = owner.selected.path[0];
  return isOfContainer
    ? (model.collections ?? []).filter((entity) => entity.bucketId === bucketId).map(({ id }) => id)
    : [getEntityOfKeys(owner, keyword)].filter(Boolean);
};
