import { getText } from '../../../config/texts/getText.ts';
import { getLinkKind, getPathToFile, toLink, type LinkKind } from '../../../modelling/external/links.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import { chooseFileToOpen } from '../../frame/dialogs/files/chooseFiles.ts';
import { getParentFolder, resolveTyped } from '../../frame/dialogs/files/paths.ts';
import type { Thunk } from '../../store/store.ts';
import { addFilePathToExternalDefinitions } from '../recent/recentFiles.ts';
import { ensureModelSaved } from '../saving/ensureModelSaved.ts';
import { refuseForRemoteModel } from '../saving/refuseForRemoteModel.ts';
import { allowReading, getModelFolders } from './linkedFiles.ts';

export interface LinkRequest {
  readonly title: string;
  /** The link that the model has so far. */
  readonly link?: string | undefined;
}

export interface LinkedFile {
  /** The path as the model is to store it. */
  readonly link: string;
  readonly kind: LinkKind;
  /** The path by which the file is read. */
  readonly filePath: string;
}

export interface TypedLink {
  readonly text: string;
  readonly kind: LinkKind;
}

export const linkDialog = defineDialog<LinkRequest, TypedLink>('linkDialog');

/** Asks for another file, and how the model is to name it. For a relative path the model needs a file itself. */
export const chooseLinkedFile = (request: LinkRequest): Thunk<Promise<LinkedFile | undefined>> =>
  async function chooseLinkedFileAction(dispatch) {
    if (await dispatch(refuseForRemoteModel('MODAL_SOURCE_MANAGER__EXTERNAL_REFERENCES_NOT_SUPPORTED'))) {
      return undefined;
    }
    const typed = await dispatch(openDialog(linkDialog, request));
    if (!typed) return undefined;

    const filePath = dispatch(resolveLink(typed.text));
    const isRelative = typed.kind === 'relative' && getLinkKind(filePath) !== 'link';
    if (isRelative && !(await dispatch(ensureModelSaved()))) return undefined;

    dispatch(allowReading([filePath]));
    dispatch(addFilePathToExternalDefinitions({ value: filePath }));
    return { ...toLink(filePath, typed.kind, dispatch(getModelFolders)), filePath };
  };

/** Shows the file dialog, in the folder of the file that is typed so far. */
export const browseForLink = ({ title, link }: LinkRequest): Thunk<Promise<string | undefined>> =>
  function browseForLinkAction(dispatch, _getState, { host }) {
    const near = link && getLinkKind(link) !== 'link' ? dispatch(resolveLink(link)) : undefined;
    return dispatch(
      chooseFileToOpen({
        title,
        action: getText('MODAL_WINDOW___CHOOSE'),
        category: 'externalDefinitions',
        startFolder: near && getParentFolder(near, host.start.pathSeparator),
        filters: [
          { name: 'JSON, YAML', extensions: ['json', 'yaml', 'yml'] },
          { name: getText('LINKED_FILE___ALL_FILES'), extensions: [] },
        ],
      }),
    );
  };

const resolveLink = (text: string): Thunk<string> =>
  function resolveLinkAction(dispatch, _getState, { host }) {
    const { homeFolder, pathSeparator: separator } = host.start;
    const link = /^~[/\\]/.test(text) ? resolveTyped({ text, folder: homeFolder, homeFolder, separator }) : text;
    return getPathToFile({ link }, dispatch(getModelFolders));
  };
