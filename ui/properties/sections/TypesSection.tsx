/*
 * Lists the alternatives of a field with several types, each as an entry that can be folded, moved
 * and removed. The whole field and the one alternative together determine which properties an
 * entry offers. The commands work on the path of the field and name the alternative by its id.
 * Changes come back from the store as a new list in the props.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeName } from '../../../modelling/fieldTypes/typeMenu.ts';
import { prepareProperties } from '../../../modelling/pane/settings.ts';
import { moveMultipleType, removeFieldFromMultiple } from '../../editing/fields/fieldType.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import type { Direction } from '../editProperty.ts';
import { MoveButtons } from '../MoveButtons.tsx';
import { getPlaceKey, ownerInside, type Values } from '../owner.ts';
import { usePane, type SectionProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { getPropertiesOfType } from '../../../modelling/convert/typeRules.ts';
import { useFold } from '../useFold.tsx';
import { EntryHeader } from './EntryHeader.tsx';

/** The types of a field that has several, each with the properties that only it has. */
export const TypesSection = (props: SectionProps) => {
  // A value that is no list yields no entries, so nothing at all is drawn.
  const types = Array.isArray(props.value) ? (props.value as readonly Field[]) : [];
  return types.map((alternative, index) => (
    <TypeEntry key={alternative.id} {...props} alternative={alternative} index={index} count={types.length} />
  ));
};

interface TypeEntryProps extends SectionProps {
  /**
   * One of the field's types, itself shaped like a field with an id of its own.
   */
  readonly alternative: Field;
  readonly index: number;
  readonly count: number;
}

const TypeEntry = ({ owner, isDisabled, alternative, index, count }: TypeEntryProps) => {
  const { selection, context, Properties } = usePane();
  const { target } = selection;
  const dispatch = useWindowDispatch();
  // Makes the alternative the owner of the inputs below it, so they read its values and not those
  // of the field around it.
  const typeOwner = ownerInside(owner, 'multipleTypes', alternative as unknown as Values);
  // Starts closed, unlike a new row in GroupRow, as nothing here tells whether the type was just
  // added.
  const [isOpen, toggle] = useFold(getPlaceKey(typeOwner), false);
  const name = getTypeName(target, typeOf(alternative));
  const descriptors = getPropertiesOfType(target, owner.values as unknown as Field, alternative);
  // This is the path of the field that has the types; the alternative is not part of it.
  const { path } = owner.selected;
  // The command takes a relative step, so the index serves only the buttons: moving up is -1 and
  // moving down is 1.
  const move = (direction: Direction) =>
    dispatch(moveMultipleType({ path, additionalId: alternative.id, distance: direction === 'up' ? -1 : 1 }));
  const remove = () => dispatch(removeFieldFromMultiple({ path, additionalId: alternative.id }));

  return (
    <section>
      <EntryHeader name={name} isOpen={isOpen} onToggle={() => toggle()} onDelete={isDisabled ? undefined : remove}>
        {isOpen && !isDisabled && <MoveButtons index={index} count={count} onMove={move} />}
        <ToolButton
          icon="x"
          text={`${getTargetText(target, 'TOOLTIPS___DELETE')} ${name}`}
          isDisabled={isDisabled}
          onPress={remove}
        />
      </EntryHeader>
      {isOpen && (
        <div className="entry">
          <Properties owner={typeOwner} descriptors={prepareProperties(selection, descriptors, alternative, context)} />
        </div>
      )}
    </section>
  );
};
