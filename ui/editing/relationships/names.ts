import { checkFeature } from '../../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { validate } from '../../../config/values/checks/validate.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeByIds, mapList } from '../../../model/lists.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getMark, mergeErrors } from '../../../modelling/checks/itemErrors.ts';
import { duplicateMark } from '../../../modelling/checks/checkNames.ts';
import { applyNamingOptions, changeName, coupleNames } from '../../../modelling/names/coupledNames.ts';
import { autoExpandEntities } from '../diagramViews/fitBoxes.ts';
import { editRelationship, editRelationships } from './editRelationship.ts';
import { withRenameInLineage } from '../items/sources.ts';
import type { NamingConvention } from '../../../modelling/names/conventions/namingOptions.ts';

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
    if (checkFeature(getTarget(getState()), 'disableNamingConvention.relationshipLevel')) return;

    const { namingConvention } = getState().options;
    dispatch(editRelationship(relationshipId, (each) => applyNamingOptions(each, 'name', namingConvention)));
  };

/** Marks the names that several relationships have, and that of the edited one when it breaks the target's rules. */
export const validateNamesOfRelationships = (editedIds: ReadonlySet<Id> = new Set()): Thunk =>
  function validateNamesOfRelationshipsAction(dispatch, getState) {
    const { relationships = [] } = getState().mainModel;
    const checked = checkNames(getTarget(getState()), relationships, editedIds);
    if (checked !== relationships) dispatch(modelPropertiesChanged({ relationships: checked }));
  };

const changeNames = (
  ids: ReadonlySet<Id>,
  change: (relationship: RelationshipRecord, convention: NamingConvention) => RelationshipRecord,
): Thunk =>
  function changeNamesAction(dispatch, getState) {
    dispatch(editRelationships(ids, (each) => change(each, getState().options.namingConvention)));
    // What a relationship carries is called after it, on its box and on its tab.
    const { relationships, graphConnections = [] } = getState().mainModel;
    const renamed = changeByIds(graphConnections, ids, (each) => {
      const { name = '' } = indexById(relationships).get(each.id) ?? {};
      return each.name === name ? each : { ...each, name };
    });
    if (renamed !== graphConnections) {
      dispatch(modelPropertiesChanged({ graphConnections: renamed }));
      dispatch(autoExpandEntities(renamed.flatMap(({ id }) => (ids.has(id) ? id : []))));
    }
    dispatch(validateNamesOfRelationships(ids));
  };

const checkNames = (
  target: TargetConfigs,
  relationships: readonly RelationshipRecord[],
  editedIds: ReadonlySet<Id>,
): readonly RelationshipRecord[] => {
  const keywords = ['name', 'code'] as const;
  const repeated = keywords.map((keyword) => findRepeated(relationships.map((relationship) => relationship[keyword])));

  return mapList(relationships, (relationship) => {
    const found = keywords.flatMap((keyword, index) => {
      const wasRepeated = getMark(relationship, 'relationship', keyword) === duplicateMark;
      if (repeated[index]?.has(relationship[keyword])) return wasRepeated ? [] : [[keyword, duplicateMark]];
      // All others were judged when they got their names.
      return wasRepeated || editedIds.has(relationship.id) ? [[keyword, checkName(target, relationship, keyword)]] : [];
    });
    return found.length > 0 ? mergeErrors(relationship, 'relationship', Object.fromEntries(found)) : relationship;
  });
};

const findRepeated = (names: readonly (string | undefined)[]): ReadonlySet<string | undefined> => {
  const seen = new Set<string | undefined>();
  const repeated = new Set<string | undefined>();
  for (const name of names) {
    if (name && seen.has(name)) repeated.add(name);
    seen.add(name);
  }
  return repeated;
};

const checkName = (target: TargetConfigs, relationship: RelationshipRecord, keyword: 'name' | 'code'): unknown => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' });
  const descriptor = descriptors.find(({ fieldKeyword }) => fieldKeyword === keyword);
  if (!descriptor) return false;

  const value = relationship[keyword];
  return validate({ target, descriptor, data: relationship, value, category: 'relationship' })[keyword] ?? false;
};
