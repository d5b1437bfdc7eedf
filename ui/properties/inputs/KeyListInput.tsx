/*
 * Shows the parts of a key as rows and lets a person add more, from the field picker or, where the
 * list allows it, by typing. The key list made from the owner, descriptor and value holds the
 * parts and builds the actions that change them; this component dispatches those and doesn't call
 * onChange. How many parts fit depends on the descriptor and the number of entities, and that
 * limit governs the buttons, the typed input and the picker alike.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import type { TreeItem } from '../../../model/field.ts';
import { isTextList } from '../../../model/objects.ts';
import { findKeyPath } from '../../../modelling/edits/keyPaths.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { HelpButton } from '../../frame/help/HelpButton.tsx';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { fieldPicker } from '../../frame/fieldPicker/fieldPicker.ts';
import { getShownName } from '../itemNames.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getKeyPartName, type KeyPart } from '../../../modelling/pane/keyParts.ts';
import { getKeyList, type KeyList, offerKeyParts } from '../keyLists.ts';
import { getEntitiesOfKeys, getMostParts } from '../keyPartNames.ts';
import { getPlaceKey } from '../owner.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useControlText } from '../useControlText.tsx';
import { KeyPartRow } from './KeyPartRow.tsx';
import { TypedPartInput } from './TypedPartInput.tsx';

/** The fields of a key, in their order. Draws its own heading, since its rows take the whole width. */
export const KeyListInput = ({ owner, descriptor, value, isDisabled, tooltip, problem }: InputProps) => {
  const { target, model } = usePane().selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const dispatch = useWindowDispatch();
  const { fieldName = '', requiredProperty, disableOrder, helpUrl, helpInfo } = descriptor;
  const list: KeyList = getKeyList(owner, descriptor, value);
  const addText = useControlText(owner, descriptor)('add');

  const entityIds = getEntitiesOfKeys(model, owner, descriptor);
  const most = getMostParts(descriptor, entityIds.length);
  // Being disabled counts as full, so this one flag switches off the plus button and also hides
  // the input for typed parts.
  const isFull = isDisabled || list.parts.length >= most;
  // Order means something only if the key may have several parts and has at least two now.
  const hasOrder = !disableOrder && most > 1 && list.parts.length > 1;
  const nameOf = (item: TreeItem): string => getShownName(item, displayName);
  // A part that yields no name still gets a row, with a text that says the key is incorrect, so
  // that a person can see it.
  const getPartName = (part: KeyPart): string =>
    getKeyPartName({ target, model, entityIds, part, descriptor, nameOf }) ||
    getTargetText(target, 'PROPERTIES_PANE___INCORRECT_KEY');

  const choose = async () => {
    const chosenIds = list.parts.map(({ id }) => id);
    const chosenPaths = list.parts.map(({ id, values: { keyId, path } }) => {
      // Only a part with a keyId is looked up, and in the first entity alone. Its path is passed
      // on only if it is a list of texts.
      const way = keyId ? findKeyPath(model, entityIds[0] ?? '', id, isTextList(path) ? path : undefined) : undefined;
      // Where no way was found, the bare id stands in, so chosenPaths stays in step with
      // chosenIds.
      return way ?? [id];
    });
    const offer = offerKeyParts({ target, model, displayName, entityIds }, descriptor);
    const request = { title: addText, chosenIds, chosenPaths, isMultiple: most > 1, isOrdered: true, ...offer };
    const paths = await dispatch(openDialog(fieldPicker, request));
    // Cuts the answer to the room that is left: with at most 3 parts and 2 present, only the first
    // path is added.
    if (paths) dispatch(list.add(paths.slice(0, most - list.parts.length)));
  };

  return (
    <div className="key-list" role="group" aria-label={fieldName} aria-describedby={problem?.id}>
      <div className="group-header" title={tooltip}>
        <span className="secondary name">
          {fieldName}
          {requiredProperty && ' *'}
        </span>
        <HelpButton url={helpUrl} info={helpInfo} />
        <ToolButton
          icon="plus"
          className="tool push"
          text={addText}
          isDisabled={isFull}
          onPress={() => void choose()}
        />
      </div>
      {list.parts.map((part, index) => (
        <KeyPartRow
          key={`${part.id} ${index}`}
          {...{ list, part, index, descriptor, isDisabled, hasOrder }}
          name={getPartName(part)}
          partner={list.partners && nameOf(getItemByPath(model, list.partners[index] ?? []) ?? { id: '', name: '?' })}
        />
      ))}
      {list.addTyped && !isFull && (
        <div className="key-row">
          <TypedPartInput
            // When the text has become a part, an empty input takes its place.
            key={list.parts.length}
            place={getPlaceKey(owner, descriptor.fieldKeyword)}
            stored=""
            isDisabled={false}
            onCommit={(typed) => typed && list.addTyped && dispatch(list.addTyped(typed))}
          />
        </div>
      )}
    </div>
  );
};
