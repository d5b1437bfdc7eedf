import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { setParents } from '../../../modelling/picking/fieldNodes.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { fieldPicker } from '../../frame/fieldPicker/fieldPicker.ts';
import type { Thunk } from '../../store/store.ts';

interface DefinitionChoice {
  readonly title: string;
  /** Where those stand that are offered. */
  readonly paths: readonly IdPath[];
  readonly isMultiple: boolean;
}

/** Asks for definitions of the open model, in a list that can be searched and that shows what each of them holds. */
export const pickDefinitions = ({ title, paths, isMultiple }: DefinitionChoice): Thunk<Promise<readonly IdPath[]>> =>
  async function pickDefinitionsAction(dispatch, getState) {
    const { mainModel: model, options } = getState();
    const { displayName } = options.namingConvention;
    const roots = paths.map((path) =>
      setParents({ model, data: getItemByPath(model, path) as Field, displayName, resolvesReferences: true }),
    );
    const picked = await dispatch(
      openDialog(fieldPicker, {
        title,
        roots,
        canPick: ({ parent }) => !parent || undefined,
        chosenIds: [],
        isMultiple,
      }),
    );
    const ids = new Set(picked?.map((path) => path.at(-1)));
    return paths.filter((path) => ids.has(path.at(-1)));
  };
