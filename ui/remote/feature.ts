/*
 * Ties remote models into the rest of the program through menu commands, hook handlers and a
 * watcher handed over as the start function. Opening from the menu, choosing a repository and
 * choosing a model at a provider all use the same dialog request, which asks for a JSON file and
 * differs only in the source passed along. Without a source, the dialog is left to decide where it
 * begins.
 */
import { getText } from '../../config/texts/getText.ts';
import { isModelOpen } from '../frame/activity.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { modelSources, titleAdditions, type ModelSources } from '../lifecycle/hooks.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { repositoriesWanted } from '../providers/connectionsDialog.ts';
import { fetchModel } from './fetchModel.ts';
import { openFromDialog, type DataSource } from './manager/dataSources.ts';
import { openLink } from './openLink.ts';
import { checkForRemoteChanges, watchRemoteModel, getRepositorySource } from './saving/checkForRemoteChanges.ts';
import { saveModelTo, saveRemoteModel } from './saving/saveModelTo.ts';
import { shareModelLink } from './sharing/shareDialog.ts';

const chooseModelFrom = (source?: DataSource) =>
  openDialog(openFromDialog, {
    title: getText('DATA_SOURCE_MANAGER__MODAL_HEADER_TITLE_OPEN'),
    filter: { name: 'JSON', extensions: ['json'] },
    category: 'models',
    isForModel: true,
    source,
  });

/** Chooses a model at a provider, with the person's account there. */
const chooseModel: ModelSources['chooseModel'] = (source) =>
  function chooseModelAction(dispatch, getState) {
    const account = getState().providerAccounts.find(({ provider }) => provider === source);
    // The first account found at the provider is used. Without one, the provider itself is passed
    // on as the source.
    return dispatch(chooseModelFrom(account?.id ?? source));
  };

export const remoteFeature: Feature = {
  commands: {
    openFrom: { text: 'MAIN_MENU___OPEN_FROM', run: openProject({ choose: chooseModelFrom() }) },
    saveTo: { text: 'MAIN_MENU___SAVE_TO', readOnly: readOnlyModes, isVisible: isModelOpen, run: saveModelTo },
    checkForRemoteChanges: {
      text: 'MAIN_MENU___CHECK_FOR_REMOTE_CHANGES',
      // The command shows up only while the state yields a repository source, since there is
      // nothing to compare with otherwise.
      isVisible: (state) => getRepositorySource(state) !== undefined,
      run: checkForRemoteChanges,
    },
    shareModelLink: { text: 'MAIN_MENU___SHARE_MODEL_LINK', isVisible: isModelOpen, run: shareModelLink },
  },
  hooks: [
    addToHook(repositoriesWanted, ({ id }) => openProject({ choose: chooseModelFrom(id) })),
    addToHook(modelSources, {
      chooseModel,
      // Passes on the source alone, so `isLinked` keeps its default of false and failures get the
      // wording for files, not that for links.
      fetchModel: (source) => fetchModel(source),
      saveModel: saveRemoteModel,
      openLink,
    }),
    addToHook(titleAdditions, ({ openFile }) => (openFile.source ? ` (${getText('DOCUMENT__TITLE_REMOTE')})` : '')),
  ],
  start: watchRemoteModel,
};
