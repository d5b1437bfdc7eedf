/*
 * Renames fields, alone or in bulk, and sets which of their two names follows the other. Paths are
 * first led to the place where a field is really defined; changeNames then builds a single edit
 * for all of them, which editFields applies to the model. Within that edit the named fields change
 * first, and only then the fields that have to follow them and the references, because what
 * follows is judged by comparing the model before and after.
 */
import type { TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { isInsideCopy } from '../../../modelling/external/copies.ts';
import type { Thunk } from '../../store/store.ts';
import { changeName, coupleNames } from '../../../modelling/names/coupledNames.ts';
import { renameInReferences } from '../../../modelling/names/renameInReferences.ts';
import { editFields } from './editFields.ts';
import { type ChangeAt, getStoredPath } from '../../../modelling/edits/changeItemAt.ts';
import { isNameShared, listInAlternatives, listReleasedNames } from '../../../modelling/edits/sameFields.ts';
import { changeFields } from '../../../modelling/edits/fieldTree.ts';
import { withRenameInLineage } from '../items/sources.ts';
import type { NamingConvention } from '../../../modelling/names/conventions/namingOptions.ts';

interface NameChange {
  readonly path: IdPath;
  readonly value: string;
}

/** Gives a field another business name. The technical one changes too when it follows that. */
export const changeFieldBusinessName = (change: NameChange): Thunk => renameFields([change], 'name');

export const changeFieldTechnicalName = (change: NameChange): Thunk => renameFields([change], 'code');

/** Thousands of fields take hardly longer than one. */
export const renameFields = (names: readonly NameChange[], fieldKeyword: 'name' | 'code'): Thunk =>
  function renameFieldsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    // Keyed by the stored path, so two paths that lead to the same stored field give one entry,
    // and the later value wins.
    const own = new Map<string, NameChange>();
    for (const { path, value } of names) {
      const ownPath = getReferenceRootPath(model, path);
      // What a definition has is named once, however many references it was found below.
      own.set(getStoredPath(model, ownPath).join('/'), { path: ownPath, value });
    }
    // An edit inside of a copy is refused as a whole, and mustn't hold back the others.
    for (const allowed of Map.groupBy(own.values(), ({ path }) => isInsideCopy(model, path)).values()) {
      // There are at most two groups, fields inside of copies and all others, and each is an edit
      // of its own. Their paths consist of ids, so those of the second group still hold after the
      // first has been renamed.
      const rename = changeNames(allowed, (field, { value, convention }) =>
        changeName(field, 'name', { fieldKeyword, value, convention }),
      );
      dispatch(withRenameInLineage({ category: 'field', paths: allowed.map(({ path }) => path) }, rename));
    }
  };

/** Makes one name follow the other from now on: "code" the business name, "name" the technical one, '' neither. */
export const coupleFieldNames = ({ path, value }: NameChange): Thunk =>
  function coupleFieldNamesAction(dispatch, getState) {
    const ownPath = getReferenceRootPath(getState().mainModel, path);
    dispatch(
      changeNames([{ path: ownPath, value }], (field, { value: follower, convention }) =>
        coupleNames(field, 'name', { follower, convention }),
      ),
    );
  };

interface Naming {
  readonly value: string;
  readonly convention: NamingConvention;
}

const changeNames = (names: readonly NameChange[], change: (field: TreeItem, naming: Naming) => TreeItem): Thunk => {
  // Siblings share one entry: the paths a/b and a/c give the parent a once, so editFields handles
  // it once.
  const parents = new Map(names.map(({ path }) => [path.slice(0, -1).join(), path.slice(0, -1)]));

  return editFields([...parents.values()], ({ model, options: { namingConvention: convention } }) => {
    const changeAll = (paths: readonly IdPath[], { value }: NameChange): readonly ChangeAt[] =>
      paths.map((path) => ({ path, change: (field) => change(field, { value, convention }) }));
    const renamed = changeFields(
      model,
      names.flatMap((each) => changeAll([each.path], each)),
    );
    // Returning the very same model tells editFields that nothing was edited, and the steps below
    // are spared.
    if (renamed === model) return model;

    // The places are looked up in the old model, where the names still agree. They take the new
    // name too, unless the renamed field already shares its name in the new model.
    const ofAlternatives = names.flatMap((each) => {
      const paths = listInAlternatives(model, each.path);
      return paths.length > 0 && !isNameShared(renamed, each.path) ? changeAll(paths, each) : [];
    });
    // Needs both models, since a name is released only by the difference between them.
    const released = listReleasedNames(
      model,
      renamed,
      names.map(({ path }) => path),
    );
    const followed = changeFields(renamed, [...ofAlternatives, ...released]);
    // Comes last, so that references are renamed in a model whose fields have their final names.
    // It gets the ids of the fields named by the caller, not of those that followed.
    return renameInReferences(followed, new Set(names.map(({ path }) => path.at(-1) ?? '')));
  });
};
