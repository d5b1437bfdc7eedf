/*
 * Checks the names of branches and tags against git's rules, and explains a refusal in a message
 * box. One table of patterns serves both the silent check and the explanation, so the two can't
 * disagree about a rule. The box is built only after the silent check has failed, and the answer
 * false comes once the box has been dealt with.
 */
import { escapeHtml } from '../../common/escape.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { closeButton, showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';

/** What git allows in the name of a branch or a tag, and what breaks each rule. */
const rules: readonly (readonly [TextKey, RegExp])[] = [
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_FORBIDDEN_CHARACTERS', /[ ~^:?*[\\]/],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_LEADING_SLASH', /^\//],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_TRAILING_SLASH_OR_DOT', /[/.]$/],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_CONSECUTIVE_DOTS', /\.\./],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_ASCII_CONTROL_CHARACTERS', /[^\P{Cc}\u0080-\u009f]/u],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_FORBIDDEN_SEQUENCE', /@\{/],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_LEADING_SLASH_IN_SLASH_SEPARATED_NAMES', /(^|\/)\./],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_TRAILING_FORBIDDEN_SEQUENCE_IN_SLASH_SEPARATED_NAMES', /\.lock(\/|$)/],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_AT_CHARACTER', /^@$/],
  ['GIT_VALIDATE_NAME_ERROR_MODAL___NO_LEADING_DASH', /^-/],
];

/**
 * Each pattern needs at least one character to match, so the empty name breaks none of them and
 * has to be refused separately.
 */
export const isReferenceName = (name: string): boolean => name !== '' && !rules.some(([, broken]) => broken.test(name));

/** Says which rules a name breaks. Tells whether it can be used. */
export const validateGitReferenceName = (name: string, refType: string): Thunk<Promise<boolean>> =>
  async function validateGitReferenceNameAction(dispatch) {
    if (isReferenceName(name)) return true;

    const title = getText('GIT_ERROR_MODAL_GENERAL_TITLE');
    // The message becomes part of the HTML below, so a typed name like "a <b>" must be escaped
    // first.
    const message = getText('GIT_VALIDATE_NAME_ERROR_MODAL___MESSAGE', { refType, name: escapeHtml(name) });
    // All rules are listed, not just the broken ones. For "a b..c", the rules about forbidden
    // characters and consecutive dots get a bold ✗, the other eight a ✓.
    const rows = rules.map(([text, broken]) => {
      // The patterns have no "g" flag, so testing the same name twice gives the same result.
      const rule = `${broken.test(name) ? '✗' : '✓'} ${escapeHtml(getText(text))}`;
      return `<li>${broken.test(name) ? `<b>${rule}</b>` : rule}</li>`;
    });
    await dispatch(
      showMessageBox({
        type: 'error',
        title,
        html: `<p>${message}</p><ul>${rows.join('')}</ul>`,
        buttons: closeButton,
      }),
    );
    return false;
  };
