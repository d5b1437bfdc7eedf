/*
 * Opens the model behind a link in a fixed order: the link is read, the person is asked, and only
 * then is the model fetched. A link that can't be read ends with a message, a refusal without one,
 * and both yield undefined. `openLink` hands this sequence to `openProject` as its way of choosing
 * a model.
 */
import { readModelLink, type ModelLinkFault } from '../../common/git/modelLinks.ts';
import type { ModelSourceMeta } from '../../common/git/modelSource.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { showMessageBox, showProblem } from '../frame/dialogs/messageBox.ts';
import type { FetchedModel } from '../lifecycle/hooks.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import type { Thunk } from '../store/store.ts';
import { describeSharedModel } from './describeSharedModel.ts';
import { fetchModel } from './fetchModel.ts';

const title = getText('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_FROM_URL');

/**
 * The `Record` type demands a text for each fault, so a new one doesn't compile until it has its
 * entry here.
 */
const faults: Readonly<Record<ModelLinkFault, TextKey>> = {
  invalidUrl: 'MODEL_SHARE_MANAGER__MODAL_ERROR_INVALID_URL',
  invalidMetadata: 'MODEL_SHARE_MANAGER__MODAL_ERROR_INVALID_URL_META',
};

export const openLink = (link: string): Thunk<Promise<boolean>> => openProject({ choose: fetchLinkedModel(link) });

/** The model to which a link of this application leads. Any page can hold one, so nobody is called before the person agrees. */
export const fetchLinkedModel = (link: string): Thunk<Promise<FetchedModel | undefined>> =>
  async function fetchLinkedModelAction(dispatch) {
    const source = readModelLink(link);
    // A string is the name of a fault, an object is the source that was read.
    if (typeof source === 'string') {
      await dispatch(showProblem(title, getText(faults[source])));
      return undefined;
    }
    return (await dispatch(mayOpen(source))) ? dispatch(fetchModel(source, true)) : undefined;
  };

const mayOpen = (source: ModelSourceMeta): Thunk<Promise<boolean>> =>
  async function mayOpenAction(dispatch) {
    // A repository is described in one paragraph; for a plain link the full address stands in a
    // paragraph of its own, so the person sees what will be called.
    const lines =
      source.type === 'gitProviderApi'
        ? [describeSharedModel('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_SHARED_META_DOWNLOAD', source)]
        : [
            getText('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_CONFIRMATION_MESSAGE_LINE_1'),
            source.shareableModelParams.downloadUrl,
          ];
    const question = getText('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_CONFIRMATION_MESSAGE_LINE_2');
    const answer = await dispatch(
      showMessageBox({
        type: 'info',
        title,
        message: [...lines, question].join('\n\n'),
        buttons: {
          open: getText('MODAL_WINDOW___OPEN'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // Any answer but "open" counts as a refusal.
    return answer === 'open';
  };
