/*
 * Builds the menu of everything that can be added at the selected item, for a given placing. The
 * placing first settles which item becomes the parent. That parent decides what is offered, while
 * the thunks get the path of the selected item and work out the place themselves. Groups come in a
 * fixed order: types, other kinds, definitions. Building the menu changes nothing, and the model
 * is only touched when an entry's thunk is dispatched.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { canHaveConditions } from '../../../modelling/fieldTypes/conditions.ts';
import type { ChoiceKind, TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { getAvailabilityOfOption } from '../../../modelling/fieldTypes/freeChoices.ts';
import { isArray, isChoice } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeList } from '../../../modelling/fieldTypes/typeMenu.ts';
import { getHeldType } from '../../../modelling/typeMapping/findType.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import * as fields from '../../editing/fields/addFields.ts';
import * as references from '../../editing/fields/addReferences.ts';
import { findChild, findPlace, getParent, type Placing } from '../../../modelling/edits/fieldTree.ts';
import { pasteFields } from '../../editing/fields/pasteFields.ts';
import { fieldPicker } from '../../frame/fieldPicker/fieldPicker.ts';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getDefinitionsMenu } from './definitionItems.ts';

/**
 * The three placings have the same keys, so operations[placing] finds the right action without a
 * branch. A new kind needs an entry under each of them.
 */
const operations = {
  add: {
    field: fields.addField,
    patternField: fields.addPatternField,
    choice: fields.addChoice,
    conditional: fields.addConditional,
    dbRef: fields.addDbRef,
    reference: references.addReference,
  },
  insert: {
    field: fields.insertField,
    patternField: fields.insertPatternField,
    choice: fields.insertChoice,
    conditional: fields.insertConditional,
    dbRef: fields.insertDbRef,
    reference: references.insertReference,
  },
  append: {
    field: fields.appendField,
    patternField: fields.appendPatternField,
    choice: fields.appendChoice,
    conditional: fields.appendConditional,
    dbRef: fields.appendDbRef,
    reference: references.appendReference,
  },
} as const;

/** All that can stand below the selected item, or beside it: fields by type, alternatives, uses of definitions. */
export const getNewFieldMenu = (state: WindowState, placing: Placing): ShownMenu => {
  const { mainModel: model, selection } = state;
  const { path } = selection.selectedObject;
  // With 'append' on ['line', 'price'] the parent path is ['line'], whereas 'add' makes the
  // selected item itself the parent.
  const { parentPath } = findPlace(model, path, placing);
  const parent = getParent(model, parentPath);
  if (!parent) return [];

  const place: NewPlace = { target: getTarget(state), model, path, placing, parentPath, parent };
  const groups = [
    ...getTypes(place),
    isChoice(parent) ? [] : getOtherKinds(place),
    getDefinitionsMenu(state, {
      path,
      holder: parent,
      use: placing,
      run: (definition) => operations[placing].reference({ path, ...definition }),
    }),
  ];
  // Empty groups are dropped, so the index of a group depends on what is offered.
  return groups.filter(({ length }) => length > 0);
};

interface NewPlace {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The path of the selected item. */
  readonly path: IdPath;
  readonly placing: Placing;
  /**
   * Used to ask what fits, while path and placing are handed to the actions. Mixing them up would
   * check one level and change another.
   */
  readonly parentPath: IdPath;
  readonly parent: TreeItem;
}

const getTypes = ({ target, model, path, placing, parentPath }: NewPlace): ShownMenu => {
  // No field has the id 'new' yet: it ends the path of the one to be added, so that the types are
  // those for a child of the parent. Disabled types are left out before grouping, so no empty
  // group arises.
  const types = getTypeList({ target, model, path: [...parentPath, 'new'] }).filter(({ isDisabled }) => !isDisabled);
  // Map.groupBy keeps groups in the order in which they first occur, and types in the order of the
  // list.
  return [...Map.groupBy(types, ({ group }) => group).values()].map((group) =>
    group.map(({ name, value }) => ({
      id: value,
      text: name,
      isEnabled: true,
      run: operations[placing].field({ path, fieldType: value }),
    })),
  );
};

const getOtherKinds = (place: NewPlace): readonly ShownItem[] => {
  const { target, model, path, placing, parent } = place;
  const add = operations[placing];
  const offer = (id: string, text: string, run: Thunk<unknown>): ShownItem => ({ id, text, isEnabled: true, run });
  // The entries of a list have no names, and are there without a condition.
  const isNamed = !isArray(target, getHeldType(target, parent));
  // Undefined where the target's document structure has no such keyword. The entry is then left
  // out, and otherwise bears the target's own name for it.
  const dbRef = target.fieldConfiguration.structure['document']?.find(({ fieldKeyword }) => fieldKeyword === 'dbRef');

  return [
    ...(isNamed && !checkFeature(target, 'disablePatternField')
      ? [offer('patternField', getTargetText(target, 'CONTEXT_MENU___PATTERN_FIELD'), add.patternField({ path }))]
      : []),
    ...getChoices(place),
    // Where no schema chooses between fields, none depends on a condition either.
    ...(isNamed && canHaveConditions(target, model)
      ? [offer('conditional', getTargetText(target, 'CONTEXT_MENU___CONDITIONAL'), add.conditional({ path }))]
      : []),
    ...(dbRef?.fieldName ? [offer('dbRef', dbRef.fieldName, add.dbRef({ path }))] : []),
    ...(checkFeature(target, 'disablePickFromFieldList')
      ? []
      : [offer('existField', `${getTargetText(target, 'CONTEXT_MENU___PICK_FROM_LIST')}...`, pickFields(place))]),
  ];
};

const choiceKinds: readonly ChoiceKind[] = ['oneOf', 'anyOf', 'allOf', 'not'];

const getChoices = ({ target, model, path, placing, parentPath }: NewPlace): readonly ShownItem[] => {
  // Asks about the parent, since the new choice would stand among its children. Where that has a
  // oneOf already, anyOf, allOf and not remain.
  const { choiceItem } = getAvailabilityOfOption({ target, model, path: parentPath });
  const items = choiceKinds.filter(choiceItem).map((kind) => ({
    id: kind,
    text: kind,
    isEnabled: true,
    run: operations[placing].choice({ path, typeOfChoice: kind }),
  }));
  // The entry has no run of its own and only opens the kinds. Once none is free it would open
  // nothing, so it is left out.
  return items.length > 0
    ? [{ id: 'choice', text: getTargetText(target, 'CONTEXT_MENU___CHOICE'), isEnabled: true, groups: [items] }]
    : [];
};

/** Copies fields that some entity or definition has already. */
const pickFields = ({ target, path, placing }: NewPlace): Thunk<Promise<void>> =>
  async function pickFieldsAction(dispatch, getState) {
    const picked = await dispatch(
      openDialog(fieldPicker, {
        title: getTargetText(target, 'CONTEXT_MENU___PICK_FROM_LIST'),
        chosenIds: [],
        isMultiple: true,
      }),
    );
    // Read only after the dialog has closed, because the model may have changed while it was open.
    // The place is worked out from this same state, so the index fits the list.
    const { mainModel } = getState();
    const { parentPath, index } = findPlace(mainModel, path, placing);
    // A dialog closed without a choice gives an empty list, and a picked path that leads to no
    // field is skipped.
    const copied = (picked ?? []).flatMap((each) => findChild(mainModel, each) ?? []);
    // Without the relationships of the originals: a person who picks a field wants one like it.
    const withoutPlace = copied.map((value) => ({ value, originalPath: [value.id] }));
    if (copied.length > 0) dispatch(pasteFields({ fields: withoutPlace, path: parentPath, position: index }));
  };
