import { checkDependency } from '../../../config/descriptors/checkDependency.ts';
import type { JsonSchemaDraft } from '../../../config/descriptors/jsonSchemaDrafts.ts';
import { getConfigByKeyword } from '../../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Model } from '../../../model/model.ts';
import { ownValue } from '../../../model/objects.ts';
import { migrateJsonSchemaSpec } from '../../../modelling/adapters/jsonSchemaDraft.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { changeItemProperty, type PropertyChange } from './changeItemProperty.ts';

type Adapter = (source: { readonly target: TargetConfigs; readonly model: Model; readonly value: unknown }) => Model;

/** By the names that descriptors give them. */
const modelAdapters: Readonly<Record<string, Adapter>> = {
  migrateJsonSchemaSpec: ({ value, ...source }) =>
    migrateJsonSchemaSpec({ ...source, draft: value as JsonSchemaDraft }),
};

/**
 * Changes a property of the model that the whole model has to follow, such as its draft of JSON Schema. The person is
 * asked first, since some of what the items say may get lost.
 */
export const changeModelPropertyWithAdapters = (change: PropertyChange): Thunk<Promise<void>> =>
  async function changeModelPropertyWithAdaptersAction(dispatch, getState) {
    const target = getTarget(getState());
    const adapters = findAdapters(target, getState().mainModel, change);
    if (adapters.length > 0) {
      const choice = await dispatch(
        showMessageBox({
          type: 'warning',
          title: getText(target, 'PROPERTIES_PANE___DB_VERSION'),
          message: getText(target, 'MODAL_WINDOW___MODEL_SCHEMA_MIGRATION', { spec: String(change.value) }),
          buttons: {
            migrate: getText(target, 'MODAL_WINDOW___MIGRATE'),
            cancel: getText(target, 'MODAL_WINDOW___CANCEL'),
          },
        }),
      );
      if (choice !== 'migrate') return;
    }
    dispatch(adaptModel(change, adapters));
  };

const adaptModel = (change: PropertyChange, adapters: readonly Adapter[]): Thunk =>
  function adaptModelAction(dispatch, getState) {
    const target = getTarget(getState());
    const { mainModel } = getState();
    const { value } = change;
    const model = adapters.reduce((adapted, adapt) => adapt({ target, model: adapted, value }), mainModel);
    if (model !== mainModel) dispatch(modelReplaced({ model }));
    dispatch(changeItemProperty(change));
  };

const findAdapters = (
  target: TargetConfigs,
  model: Model,
  { fieldKeyword, value }: PropertyChange,
): readonly Adapter[] => {
  if (model[fieldKeyword] === value) return [];

  const changed = { ...model, [fieldKeyword]: value };
  const { adapters = [] } = getConfigByKeyword(target.dbLevelConfigJSON, fieldKeyword) ?? {};
  return adapters
    .filter(({ dependency }) => checkDependency({ condition: dependency, item: changed, context: { model: changed } }))
    .flatMap(({ adapter }) => ownValue(modelAdapters, adapter) ?? []);
};
