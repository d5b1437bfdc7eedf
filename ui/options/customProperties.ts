import type {} from '../../common/channels/support.ts';
import { openPath } from '../frame/openPath.ts';
import { getLinkOfName } from '../../config/registry/targetRegistry.ts';
import { getText } from '../../config/texts/getText.ts';
import { changeNamingConventionTarget } from '../editing/names/namingConvention.ts';
import { getParentFolder } from '../frame/dialogs/files/paths.ts';
import { showToast } from '../frame/toast/toast.ts';
import { loadPackages } from '../plugins/loadPackages.ts';
import type { Thunk } from '../store/store.ts';
import { applyOptions } from './applyOptions.ts';
import { createDraft } from './draft.ts';

/** Gives each target files to fill in, where it has none yet, and shows them. */
export const showTemplateFiles = (customPropertiesPath: string): Thunk<Promise<void>> =>
  async function showTemplateFilesAction(dispatch, getState, { host }) {
    const prepare = (target: string) =>
      host.main.request('plugins:prepareCustomization', {
        target,
        withTemplates: true,
        ...(customPropertiesPath && { customPropertiesPath }),
      });
    const [first = ''] = await Promise.all([...getState().targets.keys()].map(prepare));
    await dispatch(openPath(getParentFolder(first, host.start.pathSeparator) ?? first));
  };

/** Where they lie while a person has chosen no folder. */
export const findUsualFolder: Thunk<Promise<string>> = async function findUsualFolderAction(
  _dispatch,
  _getState,
  { host },
) {
  const { customProperties } = await host.main.request('support:checkHealth', { models: '', customProperties: '' });
  return customProperties.path;
};

/** A folder that holds something, but nothing for any target, was most likely chosen by mistake. */
export const hasOtherContent = (path: string): Thunk<Promise<boolean>> =>
  async function hasOtherContentAction(_dispatch, getState, { host }) {
    const entries = path ? await host.main.request('files:listFolder', { path }).catch(() => []) : [];
    return (
      entries.length > 0 &&
      !entries.some(({ name, isFolder }) => isFolder && getState().targets.has(getLinkOfName(name)))
    );
  };

/** All targets are made anew from this folder, and the open model stays as it is. */
export const reloadCustomProperties = (customPropertiesPath: string): Thunk<Promise<void>> =>
  async function reloadCustomPropertiesAction(dispatch, getState) {
    const { paths } = getState().options;
    if (customPropertiesPath === paths.customPropertiesPath) {
      await dispatch(loadPackages());
      await dispatch(changeNamingConventionTarget);
    } else {
      await dispatch(applyOptions({ ...createDraft(getState()), paths: { ...paths, customPropertiesPath } }));
    }
    dispatch(showToast(getText('OPTIONS___RELOADED')));
  };
