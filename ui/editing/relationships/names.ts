/*
 * Renames relationships, couples their business and technical names, and keeps the marks on bad
 * names current. Renaming and coupling both run through changeNames, which edits the records with
 * the naming convention from the options and then has the names of the whole model checked.
 * Renaming is also wrapped in withRenameInLineage, which gets one path for each relationship. The
 * check can be dispatched on its own, too.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { Id } from '../../../model/ids.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { checkRelationshipNames } from '../../../modelling/checks/relationshipNames.ts';
import { applyNamingOptions, changeName, coupleNames } from '../../../modelling/names/coupledNames.ts';
import { editRelationship, editRelationships } from './editRelationship.ts';
import { withRenameInLineage } from '../items/sources.ts';
import type { NamingConvention } from '../../../modelling/names/conventions/namingOptions.ts';

/**
 * The value is the new name in a rename, but in coupleRelationshipNames it says which name
 * follows.
 */
interface NameChange {
  readonly relationshipId: Id;
  readonly value: string;
}

export const renameRelationship = ({ relationshipId, value }: NameChange): Thunk =>
  renameRelationships(new Map([[relationshipId, value]]), 'name');

export const changeRelationshipTechnicalName = ({ relationshipId, value }: NameChange): Thunk =>
  renameRelationships(new Map([[relationshipId, value]]), 'code');

/** Thousands of them take hardly longer than one. */
export const renameRelationships = (names: ReadonlyMap<Id, string>, fieldKeyword: 'name' | 'code'): Thunk =>
  withRenameInLineage(
    { category: 'relationship', paths: [...names.keys()].map((id) => [id]) },
    changeNames(new Set(names.keys()), (relationship, convention) =>
      changeName(relationship, 'name', { fieldKeyword, value: names.get(relationship.id) ?? '', convention }),
    ),
  );

/** Makes one name follow the other from now on: "code" the business name, "name" the technical one, '' neither. */
export const coupleRelationshipNames = ({ relationshipId, value }: NameChange): Thunk =>
  changeNames(new Set([relationshipId]), (relationship, convention) =>
    coupleNames(relationship, 'name', { follower: value, convention }),
  );

/** Couples the names of a new relationship as the person prefers it. */
export const applyRelationshipNamingOptions = ({ relationshipId }: { readonly relationshipId: Id }): Thunk =>
  function applyRelationshipNamingOptionsAction(dispatch, getState) {
    // With this feature on, nothing is dispatched and the names stay as they are.
    if (checkFeature(getTarget(getState()), 'disableNamingConvention.relationshipLevel')) return;

    const { namingConvention } = getState().options;
    // Unlike changeNames, this dispatches no check of the names after the edit.
    dispatch(editRelationship(relationshipId, (each) => applyNamingOptions(each, 'name', namingConvention)));
  };

/** Marks the names that several relationships have, and that of the edited one when it breaks the target's rules. */
export const validateNamesOfRelationships = (editedIds: ReadonlySet<Id> = new Set()): Thunk =>
  function validateNamesOfRelationshipsAction(dispatch, getState) {
    const { relationships = [] } = getState().mainModel;
    const checked = checkRelationshipNames(getTarget(getState()), relationships, editedIds);
    // Compared by identity: if the check hands back the very list it got, the store isn't touched.
    // That also keeps a model without relationships from getting an empty list.
    if (checked !== relationships) dispatch(modelPropertiesChanged({ relationships: checked }));
  };

/**
 * The ids serve twice: they choose the records to edit, and they tell the check which names were
 * edited.
 */
const changeNames = (
  ids: ReadonlySet<Id>,
  change: (relationship: RelationshipRecord, convention: NamingConvention) => RelationshipRecord,
): Thunk =>
  function changeNamesAction(dispatch, getState) {
    dispatch(editRelationships(ids, (each) => change(each, getState().options.namingConvention)));
    // This has to come second, because the check reads the relationships from the state and must
    // find the new names there.
    dispatch(validateNamesOfRelationships(ids));
  };
