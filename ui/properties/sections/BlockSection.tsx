/*
 * Draws a nested record of the owner as one foldable group, with a button that adds the record
 * while it is absent and another that removes it once it is there. The stored value decides which
 * button shows. The properties inside are drawn by the pane's own Properties component, with an
 * owner that stands for the nested record, so blocks can contain further sections. Adding and
 * removing go through the store, and the result comes back as a new value.
 */
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import type { Field } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { isRecord, textOrEmpty } from '../../../model/objects.ts';
import { prepareProperties } from '../../../modelling/pane/settings.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { addRow, removeRow } from '../editProperty.ts';
import { getPlaceKey, ownerInside, type Values } from '../owner.ts';
import { usePane, type SectionProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useControlText } from '../useControlText.tsx';
import { useFold } from '../useFold.tsx';
import { SectionHeader } from './SectionHeader.tsx';

/** Properties that belong together in a record of their own. The record is there as soon as one of them has a value. */
export const BlockSection = ({ owner, descriptor, value, isDisabled, tooltip }: SectionProps) => {
  const { selection, context, Properties } = usePane();
  const dispatch = useWindowDispatch();
  const textOfControl = useControlText(owner, descriptor);
  const { fieldKeyword = '', fieldType, removeAction } = descriptor;
  const block: Values = isRecord(value) ? value : noValues;
  // Compared by identity, so a stored but empty record still counts as present, while a missing
  // value does not.
  const isPresent = block !== noValues;
  // A sharding block starts open even when absent, so its properties can be filled in without
  // pressing a button first.
  const [isOpen, toggle] = useFold(getPlaceKey(owner, fieldKeyword), isPresent || fieldType === 'shardingBlock');

  const add = () => {
    dispatch(addRow({ owner, descriptor, id: getNewGuid() }));
    // Opens explicitly, because a group that was folded by hand would otherwise hide the block
    // just added.
    toggle(true);
  };
  return (
    <section className="group">
      <SectionHeader descriptor={descriptor} tooltip={tooltip} isOpen={isOpen} onToggle={toggle}>
        {!isPresent && descriptor.addAction && <ToolButton icon="plus" text={textOfControl('add')} onPress={add} />}
        {isPresent && !isDisabled && removeAction && (
          <ToolButton
            icon="trash2"
            text={textOfControl('delete')}
            onPress={() => dispatch(removeRow({ owner, descriptor, id: textOrEmpty(block['id']) }))}
          />
        )}
      </SectionHeader>
      {isOpen && (
        <div className="entry">
          <Properties
            owner={ownerInside(owner, fieldKeyword, block)}
            descriptors={prepareProperties(selection, offerFieldNames(descriptor, owner.values), block, context)}
          />
        </div>
      )}
    </section>
  );
};

const noValues: Values = {};

/** A collection is spread over servers by one of its fields, which is kept by name. */
const offerFieldNames = (
  { fieldType, structure = [] }: PropertyDescriptor,
  { properties }: Values,
): readonly PropertyDescriptor[] => {
  if (fieldType !== 'shardingBlock') return structure;

  // The names come from the owner's fields, not from the block. With fields "id" and "city", the
  // choices for the key are an empty one, "id" and "city". Without a list of fields only the empty
  // choice is left.
  const names = Array.isArray(properties) ? properties.map(({ name }: Field) => name ?? '') : [];
  return structure.map((each) => (each.fieldKeyword === 'key' ? { ...each, options: ['', ...names] } : each));
};
