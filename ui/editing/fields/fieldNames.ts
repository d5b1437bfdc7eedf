import { renameInPipelines } from '../../../formats/mongoDb/pipeline/renameInPipelines.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { renameInShardKey } from '../../../modelling/keys/shardKey.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { getStoredPath } from '../../../modelling/edits/changeItemAt.ts';
import type { Thunk } from '../../store/store.ts';
import { changeName, coupleNames } from '../../../modelling/names/coupledNames.ts';
import { renameInReferences } from '../../../modelling/names/renameInReferences.ts';
import { editFields } from './editFields.ts';
import { changeField } from '../../../modelling/edits/fieldTree.ts';
import { withRenameNoted } from '../items/sources.ts';
import type { NamingConvention } from '../../../modelling/names/conventions/namingOptions.ts';

interface NameChange {
  readonly path: IdPath;
  readonly value: string;
}

/** Gives a field another business name. The technical one changes too when it follows that. */
export const changeFieldBusinessName = ({ path, value }: NameChange): Thunk => renameField({ path, value }, 'name');

export const changeFieldTechnicalName = ({ path, value }: NameChange): Thunk => renameField({ path, value }, 'code');

const renameField = ({ path, value }: NameChange, fieldKeyword: 'name' | 'code'): Thunk =>
  function renameFieldAction(dispatch, getState) {
    const renamed = { category: 'field', path: getReferenceRootPath(getState().mainModel, path) } as const;
    const rename = changeNames(path, (field, convention) =>
      changeName(field, 'name', { fieldKeyword, value, convention }),
    );
    dispatch(withRenameNoted(renamed, rename));
  };

/** Makes one name follow the other from now on: "code" the business name, "name" the technical one, '' neither. */
export const coupleFieldNames = ({ path, value }: NameChange): Thunk =>
  changeNames(path, (field, convention) => coupleNames(field, 'name', { follower: value, convention }));

const changeNames = (path: IdPath, change: (field: Field, convention: NamingConvention) => Field): Thunk =>
  function changeFieldNamesAction(dispatch, getState) {
    const ownPath = getReferenceRootPath(getState().mainModel, path);
    dispatch(
      editFields([ownPath.slice(0, -1)], ({ model, options }) => {
        const renamed = changeField(model, ownPath, (field) => change(field, options.namingConvention));
        if (renamed === model) return model;

        const followed = renameInPipelines(renameInShardKey(renamed, model, ownPath), model, ownPath);
        return renameInReferences(followed, getStoredPath(model, ownPath));
      }),
    );
  };
