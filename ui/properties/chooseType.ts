import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeList, type TypeOption } from '../../modelling/fieldTypes/typeMenu.ts';
import { getUserDefinedTypeList, type UserDefinedType } from '../../modelling/fieldTypes/userDefinedTypes.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import type { Selection } from '../../modelling/pane/itemOptions.ts';
import { getFieldHolder } from '../../modelling/references/chains.ts';
import { replaceByAttributes, replaceByDefinition } from '../editing/fields/addReferences.ts';
import { addFieldToMultiple, changeTypeOfField } from '../editing/fields/fieldType.ts';
import type { Thunk } from '../store/store.ts';
import { checkField } from './editProperty.ts';
import { getPlaceKey, type Owner } from './owner.ts';
import { tryChoice } from './tryChoice.ts';

export interface TypeChoices {
  readonly types: readonly TypeOption[];
  /** Shared definitions can be types of each other's fields, and one can take another's place in a reference. */
  readonly definitions: readonly UserDefinedType[];
}

export const getTypeChoices = ({ target, model, category }: Selection, { selected: { path } }: Owner): TypeChoices => {
  const place = { target, model, path };
  const offersDefinitions = path[0] === model.id || category === 'referenceRoot';

  return { types: getTypeList(place), definitions: offersDefinitions ? getUserDefinedTypeList(place).flat() : [] };
};

interface TypeChoice {
  readonly owner: Owner;
  /** A type, or the id of a definition. */
  readonly value: string;
  readonly choices: TypeChoices;
  /** Which of the field's several types. */
  readonly additionalId?: Id | undefined;
}

/** Gives a field another type. What only made sense with the old one is marked, or gone. */
export const chooseType = (choice: TypeChoice): Thunk =>
  function chooseTypeAction(dispatch) {
    const { owner, value } = choice;
    const from = owner.values['ref'] ?? typeOf(owner.values as unknown as Field);
    const place = getPlaceKey(owner, 'type');
    dispatch(tryChoice({ selected: owner.selected, place, from, to: value }, changeType(choice)));
    dispatch(checkField(owner.selected));
  };

const changeType = ({ owner, value, choices, additionalId }: TypeChoice): Thunk =>
  function changeTypeAction(dispatch) {
    const { category, path } = owner.selected;
    const { refIdPath, refType } = choices.definitions.find((each) => each.value === value) ?? {};
    if (refIdPath && refType) return dispatch(replaceByDefinition({ path, refIdPath, refType }));

    // A reference becomes a field of its own. It keeps its id, and so its keys and relationships.
    if (category === 'referenceRoot') dispatch(copyContent(path));
    dispatch(changeTypeOfField({ path, value, additionalId }));
  };

/**
 * Replaces a reference by the content of its definition, again and again where that is only a reference to another one.
 */
const copyContent = (path: IdPath): Thunk =>
  function copyContentAction(dispatch, getState) {
    const getField = () => getItemByPath(getState().mainModel, path) ?? { id: '' };
    const { ids } = getFieldHolder(getState().mainModel, getField());
    for (const _id of ids) if (isReference(getField())) dispatch(replaceByAttributes({ path }));
  };

/** Lets a field have one more type. "Or nothing" is what most people want to add. */
export const addNextType = ({ owner, choices }: Pick<TypeChoice, 'owner' | 'choices'>): Thunk =>
  function addNextTypeAction(dispatch) {
    const field = owner.values as unknown as Field;
    const present = new Set([field, ...(field.multipleTypes ?? [])].map(typeOf));
    const free = choices.types.filter(({ value, isDisabled }) => !present.has(value) && !isDisabled);
    const next = free.find(({ value }) => value === 'null') ?? free[0];
    if (!next) return;

    dispatch(addFieldToMultiple({ path: owner.selected.path, value: next.value }));
    dispatch(checkField(owner.selected));
  };

/** The type or definition of this name, or else the first that begins so. */
export const findTypedType = ({ types, definitions }: TypeChoices, text: string): string | undefined => {
  const typed = text.trim().toLowerCase();
  const offered = typed ? [...types.filter(({ isDisabled }) => !isDisabled), ...definitions] : [];

  return (
    offered.find(({ name }) => name.toLowerCase() === typed) ??
    offered.find(({ name }) => name.toLowerCase().startsWith(typed))
  )?.value;
};
