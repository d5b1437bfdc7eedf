/*
 * Puts the API export into the export menu. The command's groups come from the loaded targets that
 * are API targets, and each entry starts exportToApiTarget for its own target. The command's own
 * run is offerPlugins, which explains that a plugin is needed and leads to the plugin manager.
 */
import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import { isModelOpen } from '../frame/activity.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Feature } from '../frame/feature.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { getPluginsOverview, showPluginManager } from '../plugins/pluginManager.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { exportToApiTarget } from './exportApiModel.ts';

/**
 * Gives a single group, or undefined rather than an empty group when no target is an API target.
 */
const getApiTargets = ({ targets }: WindowState) => {
  const items = [...targets.values()]
    .filter(({ isApiSchemaEnabled }) => isApiSchemaEnabled)
    .map((each) => ({ id: each.target.link, text: each.target.name, isEnabled: true, run: exportToApiTarget(each) }));
  return items.length > 0 ? [items] : undefined;
};

const offerPlugins: Thunk<Promise<void>> = async function offerPluginsAction(dispatch) {
  const { installed } = await dispatch(getPluginsOverview);
  // One disabled API plugin is enough. It decides both the title and the tab: 'installed', where
  // that plugin is listed, or else 'available'.
  const isOff = installed.some(({ isApiTarget, isDisabled }) => isApiTarget && isDisabled);
  const answer = await dispatch(
    showMessageBox({
      title: getText(
        isOff ? 'MODAL_WINDOW___ERROR_API_SCHEMA_IS_DISABLED' : 'MODAL_WINDOW___ERROR_API_SCHEMA_IS_NOT_INSTALLED',
      ),
      message: getText('API_MODEL___NEEDS_PLUGIN'),
      buttons: {
        open: getText('API_MODEL___OPEN_PLUGINS'),
        cancel: getText('MODAL_WINDOW___CANCEL'),
      },
    }),
  );
  if (answer === 'open') await dispatch(showPluginManager(isOff ? 'installed' : 'available'));
};

export const apiFeature: Feature = {
  commands: {
    exportApiModel: {
      text: 'MAIN_MENU___EXPORT_API_SCHEMA',
      // Hidden without an open model, and also when the open model is itself of an API target.
      // getTarget is asked only once a model is open.
      isVisible: (state) => {
        const target = isModelOpen(state) ? getTarget(state) : undefined;
        return (
          target !== undefined &&
          !target.isApiSchemaEnabled &&
          checkFeature(target, 'enableForwardEngineering.apiSchema')
        );
      },
      // Missing and empty collections both disable the command, so a model with nothing but views
      // can't be exported.
      isEnabled: ({ mainModel }) => Boolean(mainModel.collections?.length),
      readOnly: readOnlyModes,
      getGroups: getApiTargets,
      run: offerPlugins,
    },
  },
  menus: { '+export': ['exportApiModel'] },
};
