/*
 * Adds the command for reading from cloud storages and schema registries to the menu, with a text
 * that fits what the current target can read.
 */
import { storageTypes } from '../../config/connections/cloudConnections.ts';
import { listCloudTypes, readsFromCloud } from '../../config/connections/reverseEngineering.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Feature } from '../frame/feature.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import type { WindowState } from '../store/state.ts';
import { findTarget } from '../store/targets.ts';
import { reverseFromCloudStorage } from './readCloud.ts';

const getMenuText = (state: WindowState): string => {
  const target = findTarget(state);
  // Holds true for a storage and false for a registry, one entry for each cloud type of the
  // target.
  const areStorages = target ? listCloudTypes(target).map((type) => storageTypes.some((each) => each === type)) : [];
  // The set has one member when all types are of one sort. It has two when they are mixed and none
  // when there is no target or no type, and both cases take the text that names storages and
  // registries together.
  if (new Set(areStorages).size !== 1) return getTargetText(target, 'MAIN_MENU___CLOUD_STORAGE_AND_SCHEMA_REGISTRIES');
  return getTargetText(target, areStorages[0] ? 'MAIN_MENU___CLOUD_STORAGE' : 'MAIN_MENU___SCHEMA_REGISTRIES');
};

export const cloudsFeature: Feature = {
  commands: {
    reverseFromCloudStorage: {
      text: getMenuText,
      isVisible: (state) => {
        const target = findTarget(state);
        return !target || readsFromCloud(target);
      },
      readOnly: readOnlyModes,
      run: reverseFromCloudStorage,
    },
  },
  menus: { '+readInstances': ['reverseFromCloudStorage'] },
};
