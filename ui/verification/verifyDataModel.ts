/*
 * Runs a verification from the question to the saved report. The action reads the last options,
 * lets the person change them in a dialog, and hands the answer to verify, which works inside
 * runLong with a signal to stop it. What verify returns, the reports and the invalid rules, is
 * then written as CSV and summed up in a message. A step that gives nothing ends the run quietly,
 * while a thrown error gets to the single catch at the end.
 */
import { openPath } from '../frame/openPath.ts';
import { createBreather } from '../../common/breathe.ts';
import type {} from '../../common/channels/links.ts';
import { escapeHtml } from '../../common/escape.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { builtInRules } from '../../formats/verification/builtInRules.ts';
import { readGlossary } from '../../formats/verification/glossary.ts';
import { loadRegExpRulesConfigs, readPropertyRules, type RegExpRule } from '../../formats/verification/ruleFiles.ts';
import { verifyModel, writeReport } from '../../formats/verification/verifyModel.ts';
import { validateModel } from '../../modelling/checks/validateModel.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { reportError } from '../frame/errors/reportError.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import { writeChosenFile } from '../frame/dialogs/files/writeChosenFile.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import {
  saveVerificationOptions,
  readRulesFile,
  readVerificationOptions,
  verificationDialog,
  withOptions,
  type VerificationOptions,
} from './verificationOptions.ts';

const title = getText('VERIFY_DATA_MODEL__MODAL_TITLE');
const ok = getText('MODAL_WINDOW___OK');

/** Asks for the rules, judges the open model by them, and saves the report. */
export const verifyDataModel: Thunk<Promise<void>> = async function verifyDataModelAction(dispatch, getState) {
  try {
    const options = await dispatch(openDialog(verificationDialog, await dispatch(readVerificationOptions)));
    // Without options from the dialog, result is falsy too, so one test below covers both an
    // unanswered dialog and a run without a result.
    const result = options && (await dispatch(runLong({ title }, ({ signal }) => dispatch(verify(options, signal)))));
    if (!result) return;

    const fileName = `${toFileName(getState().mainModel.modelName)} verification.csv`;
    const filters = [{ name: 'CSV', extensions: ['csv'] }];
    const path = await dispatch(chooseFileToSave({ title, fileName, filters, category: 'verificationReports' }));
    if (!path) return;
    // The outcome is shown only after the file has been written, since the message says that the
    // report is saved and offers to open it.
    if (!(await dispatch(writeChosenFile({ title, path, text: writeReport(result.reports) })))) return;

    // Whatever isn't an error counts as a warning: 10 reports with 3 errors give 7 warnings.
    const errors = result.reports.filter(({ severity }) => severity === 'error').length;
    const html = describeOutcome({ errors, warnings: result.reports.length - errors }, result.invalidRules);
    const buttons = { open: getText('MODAL_WINDOW___OPEN_REPORT'), ok };
    if ((await dispatch(showMessageBox({ title, html, buttons }))) === 'open') await dispatch(openPath(path));
  } catch (error) {
    const { code, message } = toPlainError(error);
    // A failure with a code is about a file, and no bug.
    await (code
      ? dispatch(showMessageBox({ type: 'error', title, message, buttons: { ok } }))
      : dispatch(reportError(error, 'Verify data model error')));
  }
};

const verify = (options: VerificationOptions, signal: AbortSignal) =>
  async function verifyAction(dispatch, getState) {
    // Saved before the files of rules are read, so the choice is kept even if one of them turns
    // out to be unreadable.
    await dispatch(saveVerificationOptions(options));
    const glossary = await dispatch(readRulesFile(options.glossaryPath, readGlossary));
    const propertyRules = await dispatch(readRulesFile(options.propRulesPath, readPropertyRules));
    // An empty path gives undefined, hence the empty list. These rules stay apart from the
    // built-in ones because the invalid ones among them are listed at the end.
    const ofFile = ((await dispatch(readRulesFile(options.regExpRulesPath, loadRegExpRulesConfigs))) ?? []).map(
      (rule) => withOptions(rule, options),
    );
    const rules = [...builtInRules.map((rule) => withOptions(rule, options)), ...ofFile];

    // The signal goes into the breather and nowhere else, so both checks below need breathe to
    // notice a stop.
    const scope = { target: getTarget(getState()), model: getState().mainModel, breathe: createBreather(signal) };
    // The check in the background may not have come to its end yet.
    const model = (await validateModel(scope))?.(scope.model) ?? scope.model;
    // The validated model stands after the spread because it has to replace the one in scope.
    const reports = await verifyModel({ ...scope, model, rules, glossary, propertyRules });
    // An invalid rule that is switched off isn't worth a message, so it is left out.
    return { reports, invalidRules: ofFile.filter(({ checked, isInvalid }) => checked && isInvalid) };
  } satisfies Thunk<unknown>;

const describeOutcome = (
  counts: { readonly errors: number; readonly warnings: number },
  invalidRules: readonly RegExpRule[],
): string => {
  // Names and expressions come from a file and may hold characters such as "<", so they are
  // escaped before they go into the HTML.
  const names = invalidRules.map(
    ({ ruleName, regularExpression }) => `<li>${escapeHtml(`${ruleName}: ${regularExpression}`)}</li>`,
  );
  return [
    `<p>${getText('VERIFY_DATA_MODEL__MODAL_REPORT_SAVED_MESSAGE')} ${getText('VERIFY_DATA_MODEL__COUNTS', counts)}</p>`,
    ...(names.length > 0
      ? [
          `<p>${getText('VERIFY_DATA_MODEL__MODAL_INVALID_REGULAR_EXPRESSION_MESSAGE').trim()}</p><ul>${names.join('')}</ul>`,
        ]
      : []),
  ].join('');
};
