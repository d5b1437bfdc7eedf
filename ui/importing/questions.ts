import { createCancellation } from '../../common/cancellation.ts';
import { escapeHtml } from '../../common/escape.ts';
import { getFileName } from '../../common/fileName.ts';
import { findText, getText, type TextKey, type Wording } from '../../config/texts/getText.ts';
import type { ReadFile } from '../../formats/importing/channels.ts';
import type { Conflict, ConflictAnswer, ConflictLevel } from '../../formats/importing/conflicts.ts';
import type { Question } from '../../formats/reading/reader.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';

/** Where nobody can be asked, nothing is lost: containers take in what comes, and objects stand side by side. */
export const conflictDialog = defineDialog<Conflict, ConflictAnswer>('importConflict', {
  answerUnattended: ({ level }) => ({ strategy: level === 'container' ? 'merge' : 'keepBoth', applyToAll: false }),
});

export interface LineageAnswer {
  readonly enablesLineage: boolean;
}

export const lineageDialog = defineDialog<object, LineageAnswer>('importLineage');

export const getLevelName = (wording: Wording | undefined, level: ConflictLevel): string => {
  const key = levelTexts[level];
  return key ? (findText(wording, key) ?? '').toLowerCase() : level;
};

const levelTexts: Readonly<Partial<Record<ConflictLevel, TextKey>>> = {
  container: 'PROPERTIES_PANE___COLLECTION_BUCKET',
  entity: 'MODAL_WINDOW___CONTAIN_COLLECTION',
  view: 'MODAL_WINDOW___VIEW',
};

/**
 * Which of their two names a source gives to items. It only matters where one of the names follows the other. Without a
 * person to ask, a database has technical names: others would rename its tables with the next update.
 */
export const askHowShouldNamingOptionsBeApplied = ({
  isOfDatabase,
}: {
  readonly isOfDatabase: boolean;
}): Thunk<Promise<NameKind | undefined>> =>
  async function askNamingAction(dispatch, getState, { host }) {
    const { nameCoupling } = getState().options.namingConvention;
    if (nameCoupling === 'no') return undefined;
    if (host.unattended) return nameCoupling === 'businessToTechnical' && !isOfDatabase ? 'business' : 'technical';

    const answer = await dispatch(
      showMessageBox({
        title: getText('MODAL_WINDOW___HOW_TO_APPLY_NAMING_CONVENTION_DURING_RE_TITLE'),
        message: getText('MODAL_WINDOW___HOW_TO_APPLY_NAMING_CONVENTION_DURING_RE'),
        buttons: {
          technical: getText('MODAL_WINDOW___TECHNICAL_NAMES'),
          business: getText('MODAL_WINDOW___BUSINESS_NAMES'),
        },
      }),
    );
    if (!answer) throw createCancellation();
    return answer;
  };

/** Asks a person what a reader has to know. */
export const askForReader = ({ title, markup, yes, no, unattendedAnswer }: Question): Thunk<Promise<boolean>> =>
  async function askForReaderAction(dispatch, _getState, { host }) {
    if (host.unattended) return unattendedAnswer;
    return (await dispatch(showMessageBox({ title, html: markup, buttons: { yes, no } }))) === 'yes';
  };

/** Cancels the import unless the person agrees to lose all subschemas of choices but the first. */
export const showChoiceWarning = (choices: readonly string[]): Thunk<Promise<void>> =>
  async function showChoiceWarningAction(dispatch, _getState, { host }) {
    const describe = (foundChoices: string) =>
      getText('MODAL_WINDOW___REVERSE_ENGINEERING_CHOICES_DETECTED', { foundChoices });
    if (host.unattended) return host.unattended.warn(`[warning] ${describe('')}`);

    const list = escapeHtml(choices.join(',\n'));
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___WARNING'),
        html: describe(getText('MODAL_WINDOW___REVERSE_ENGINEERING_FOUND_CHOICES', { choices: list })),
        buttons: {
          proceed: getText('MODAL_WINDOW___PROCEED'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    if (answer !== 'proceed') throw createCancellation();
  };

/** A saved model is seldom meant as data. It can be opened instead where it is all that was chosen. */
export const askAboutModelFile = (
  { path }: ReadFile,
  canModelBeOpened: boolean,
): Thunk<Promise<'open' | 'read' | 'skip' | undefined>> => {
  const file = getFileName(path);
  const read = getText('MODAL_WINDOW___REVERSE_ENGINEER');
  const box = { type: 'warning', title: getText('MODAL_WINDOW___JSON_RE_TITLE') } as const;

  return canModelBeOpened
    ? showMessageBox({
        ...box,
        message: getText('MODAL_WINDOW___JSON_RE_OPEN_QUORVELAN_MODEL', { file }),
        buttons: { open: getText('MODAL_WINDOW___OPEN'), read },
      })
    : showMessageBox({
        ...box,
        message: getText('MODAL_WINDOW___JSON_RE_SKIP_QUORVELAN_MODEL', { file }),
        buttons: { read, skip: getText('MODAL_WINDOW___SKIP') },
        unattendedAnswer: 'read',
      });
};
