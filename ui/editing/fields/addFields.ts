import type { ChoiceKind } from '../../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { Values } from '../../../modelling/items/defaults.ts';
import { changeItemAt } from '../../../modelling/edits/changeItemAt.ts';
import type { Thunk } from '../../store/store.ts';
import { createField, type NewFieldKind } from './createField.ts';
import { editFields } from './editFields.ts';
import { type FieldPlace, findPlace, insertFields, type Placing } from '../../../modelling/edits/fieldTree.ts';
import { selectFields } from './selectFields.ts';

// Below the named item, in its place, or as its last sibling: most kinds of fields come in these three ways.

interface NewItem {
  readonly path: IdPath;
  readonly id?: Id;
}

interface NewField extends NewItem {
  /** The parent's first choice when left out. */
  readonly fieldType?: string | undefined;
  readonly initialData?: Values | undefined;
  /** For fields that get children of their own. */
  readonly disableFirstItemAdding?: boolean | undefined;
}

/** Adds a field in the role that its parent gives to children: an item to an array, a subschema to a choice. */
export const addField = (request: NewField): Thunk<Id> => addNew('add', request, toField('field', request));
export const insertField = (request: NewField): Thunk<Id> => addNew('insert', request, toField('field', request));
export const appendField = (request: NewField): Thunk<Id> => addNew('append', request, toField('field', request));

/** Adds a field whose name is an expression for the names that data may have there. */
export const addPatternField = (request: NewField): Thunk<Id> =>
  addNew('add', request, toField('patternField', request));
export const insertPatternField = (request: NewField): Thunk<Id> =>
  addNew('insert', request, toField('patternField', request));
export const appendPatternField = (request: NewField): Thunk<Id> =>
  addNew('append', request, toField('patternField', request));

interface NewChoice extends NewItem {
  readonly typeOfChoice: ChoiceKind;
  readonly choiceDefaultData?: Values | undefined;
  /** A choice begins with two subschemas, unless this is false. */
  readonly createDefaultSubschemas?: boolean | undefined;
}

export const addChoice = (request: NewChoice): Thunk<Id> => addNew('add', request, toChoice(request));
export const insertChoice = (request: NewChoice): Thunk<Id> => addNew('insert', request, toChoice(request));
export const appendChoice = (request: NewChoice): Thunk<Id> => addNew('append', request, toChoice(request));

/** Adds a document that points to a document of another collection. */
export const addDbRef = (request: NewItem): Thunk<Id> => addNew('add', request, { kind: 'dbRef' });
export const insertDbRef = (request: NewItem): Thunk<Id> => addNew('insert', request, { kind: 'dbRef' });
export const appendDbRef = (request: NewItem): Thunk<Id> => addNew('append', request, { kind: 'dbRef' });

/** Adds an if, then and else, each with a first field. */
export const addConditional = (request: NewItem): Thunk<Id> => addNew('add', request, { kind: 'conditional' });
export const insertConditional = (request: NewItem): Thunk<Id> => addNew('insert', request, { kind: 'conditional' });
export const appendConditional = (request: NewItem): Thunk<Id> => addNew('append', request, { kind: 'conditional' });

const toField = (
  kind: 'field' | 'patternField',
  { fieldType, initialData, disableFirstItemAdding }: NewField,
): NewFieldKind => ({ kind, type: fieldType, data: initialData, isEmpty: disableFirstItemAdding });

const toChoice = ({ typeOfChoice, choiceDefaultData, createDefaultSubschemas = true }: NewChoice): NewFieldKind => ({
  kind: 'choice',
  choice: typeOfChoice,
  data: choiceDefaultData,
  isEmpty: !createDefaultSubschemas,
});

/** Conditions often tell of the field that they are appended to, so they come right behind it. */
const findPlaceFor = ({ kind }: NewFieldKind, model: Model, path: IdPath, placing: Placing): FieldPlace => {
  if (kind !== 'conditional' || placing !== 'append') return findPlace(model, path, placing);

  const { parentPath, index } = findPlace(model, path, 'insert');
  return { parentPath, ...(index !== undefined && { index: index + 1 }) };
};

/** Selects what it added, so that it can be named at once. */
const addNew = (placing: Placing, { path, id: givenId }: NewItem, request: NewFieldKind): Thunk<Id> =>
  function addNewFieldAction(dispatch, getState) {
    const id = givenId ?? getNewGuid();
    const place = findPlaceFor(request, getState().mainModel, path, placing);
    const { parentPath } = place;
    dispatch(
      editFields([parentPath], ({ model, ...editing }) => {
        const added = insertFields(model, place, [createField({ ...editing, model, parentPath, id }, request)]);
        // Data that a condition allows must be allowed by the item around it.
        return request.kind === 'conditional'
          ? changeItemAt(added, parentPath, (parent) => ({ ...parent, additionalProperties: true }))
          : added;
      }),
    );
    dispatch(selectFields([[...parentPath, id]], { focusNameField: true }));

    return id;
  };
