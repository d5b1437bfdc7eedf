/*
 * Decides which component edits a property, from its descriptor. Kinds fall into two tables, one
 * for inputs that stand beside a name and one for sections that take the whole width. The input
 * table is asked only after some checks on the rest of the descriptor, since the same kind may
 * need another input depending on its action or on whether it holds several values. Whatever the
 * tables don't know ends as a plain text input, so findInput has an answer for every descriptor.
 */
import type { ComponentType } from 'react';
import type { BuiltInInputKind, PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { ownValue } from '../../model/objects.ts';
import { CheckboxInput } from './inputs/CheckboxInput.tsx';
import { ColorInput } from './inputs/ColorInput.tsx';
import { CoupledInput } from './inputs/CoupledInput.tsx';
import { DetailsInput } from './inputs/DetailsInput.tsx';
import { FieldInput } from './inputs/FieldInput.tsx';
import { FontStyleInput } from '../frame/FontStyleInput.tsx';
import { ItemSelect } from './inputs/ItemSelect.tsx';
import { KeyListInput } from './inputs/KeyListInput.tsx';
import { LinkInput } from './inputs/LinkInput.tsx';
import { ListInput } from './inputs/ListInput.tsx';
import { MultiSelect } from './inputs/MultiSelect.tsx';
import { NamePathInput } from './inputs/NamePathInput.tsx';
import { NestingInput } from './inputs/NestingInput.tsx';
import { RelatedTableSelect } from './inputs/RelatedTableSelect.tsx';
import { SelectInput } from './inputs/SelectInput.tsx';
import { TextInput } from './inputs/TextInput.tsx';
import { SeveralTypes, TypeSelect } from './inputs/TypeSelect.tsx';
import { ValueInput } from './inputs/ValueInput.tsx';
import { isNamePath } from './namePaths.ts';
import type { InputProps, SectionProps } from './paneContext.tsx';
import { BlockSection } from './sections/BlockSection.tsx';
import { GroupSection } from './sections/GroupSection.tsx';
import { SourcesSection } from './sections/SourcesSection.tsx';
import { TypesSection } from './sections/TypesSection.tsx';

/** What edits each kind of property, beside its name. */
const inputs: Readonly<Partial<Record<string, ComponentType<InputProps>>>> = {
  text: TextInput,
  numeric: TextInput,
  coupled: CoupledInput,
  relationName: CoupledInput,
  checkbox: CheckboxInput,
  select: SelectInput,
  selecthashed: ItemSelect,
  addableSelect: TypeSelect,
  multiselect: MultiSelect,
  multipleCheckboxSelect: MultiSelect,
  multipleText: ListInput,
  fieldList: KeyListInput,
  details: DetailsInput,
  detailshashed: FieldInput,
  tagInput: KeyListInput,
  bucketTagInput: KeyListInput,
  primaryKeySetter: KeyListInput,
  dynamicField: ValueInput,
  colorPicker: ColorInput,
  fontStyleSelect: FontStyleInput,
  editableLink: LinkInput,
  multipleLabel: SeveralTypes,
  referencePath: DetailsInput,
} satisfies Partial<Record<BuiltInInputKind, ComponentType<InputProps>>>;

/** What takes the whole width and has a heading of its own. */
const sections: Readonly<Partial<Record<string, ComponentType<SectionProps>>>> = {
  group: GroupSection,
  groupSourceInput: SourcesSection,
  block: BlockSection,
  shardingBlock: BlockSection,
  dynamic: TypesSection,
} satisfies Partial<Record<BuiltInInputKind, ComponentType<SectionProps>>>;

/**
 * Gives undefined for a kind without a section, such as 'text'. findInput doesn't look at this
 * table, so 'group' would get a TextInput there: ask here first.
 */
export const findSection = ({ fieldType }: PropertyDescriptor): ComponentType<SectionProps> | undefined =>
  ownValue(sections, fieldType);

/** A group or block. The types of a field are sections too, but belong below its type. */
export const hasHeading = (descriptor: PropertyDescriptor): boolean => {
  // A 'dynamic' property has a section but no heading, so both comparisons are needed.
  const Section = findSection(descriptor);
  return Section !== undefined && Section !== TypesSection;
};

/** A plugin may name a kind that isn't known here. Its values can still be seen, as texts. */
export const findInput = (descriptor: PropertyDescriptor): ComponentType<InputProps> => {
  const { fieldType, multi } = descriptor;
  // The order matters from here on: these three checks look past the kind and must come before the
  // table. A 'text' whose action is 'changeCollectionChild' gets a NestingInput, though the table
  // has TextInput for it.
  if (isNamePath(descriptor)) return NamePathInput;
  if (descriptor.changeAction === 'setDualityViewJoinSubqueryChildTable') return RelatedTableSelect;
  if (nestingActions.has(descriptor.changeAction)) return NestingInput;
  // The table knows 'text' only as a single value, so a 'text' that is multi has to be caught
  // before it is looked up.
  if (fieldType === 'text' && multi) return ListInput;
  return ownValue(inputs, fieldType) ?? TextInput;
};

/**
 * Stands below findInput, which works because it is read only when findInput is called. A call
 * made while this module is still loading would throw. The set holds unknown so that a
 * descriptor's action can be tested as it is, even when there is none.
 */
const nestingActions: ReadonlySet<unknown> = new Set(['changeCollectionChild', 'changeCollectionMultipleParent']);

/** Inputs that draw their name themselves. */
export const isWide = ({ fieldType }: PropertyDescriptor): boolean => findInput({ fieldType }) === KeyListInput;

/**
 * Neither kind is in a table, so findInput would give these a TextInput. Whoever draws a property
 * has to ask this before that.
 */
export const isHeading = ({ fieldType }: PropertyDescriptor): boolean => fieldType === 'empty' || fieldType === 'title';
