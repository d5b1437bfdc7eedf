import { getText } from '../../config/texts/getText.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import type { Feature } from '../frame/feature.ts';
import { hangOn } from '../frame/hook.ts';
import { modelSources, titleAdditions } from '../lifecycle/hooks.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { saveProjectAs } from '../lifecycle/saving/saveModel.ts';
import { fetchModel } from './fetchModel.ts';
import { openFromDialog } from './manager/dataSources.ts';
import { openLink } from './openLink.ts';

const openFrom = openProject({
  choose: openDialog(openFromDialog, {
    title: getText(undefined, 'DATA_SOURCE_MANAGER__MODAL_HEADER_TITLE_OPEN'),
    filter: { name: 'JSON', extensions: ['json'] },
  }),
});

export const remoteFeature: Feature = {
  commands: {
    openFrom: { text: 'MAIN_MENU___OPEN_FROM', run: openFrom },
  },
  hooks: [
    hangOn(modelSources, { fetchModel, saveModel: saveProjectAs(), openLink }),
    hangOn(titleAdditions, ({ openFile }) =>
      openFile.source ? ` (${getText(undefined, 'DOCUMENT__TITLE_REMOTE')})` : '',
    ),
  ],
};
