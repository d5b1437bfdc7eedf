import { fromBase64 } from '../../common/base64.ts';
import type {} from '../../common/channels/files.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { createDecoder } from '../../formats/importing/decodeText.ts';
import type { Rule, RuleOption } from '../../formats/verification/rule.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import type { Thunk } from '../store/store.ts';
import { getOptionsFilePath, writeOptionsFile } from '../store/targetOptions.ts';

export interface VerificationOptions {
  /** Empty for no file. */
  readonly glossaryPath: string;
  readonly propRulesPath: string;
  readonly regExpRulesPath: string;
  /** What a person has chosen otherwise than a rule has it, by the keywords of the rules. */
  readonly rules: Readonly<Record<string, Partial<RuleOption>>>;
}

export const verificationDialog = defineDialog<VerificationOptions, VerificationOptions>('verifyDataModel');

export const withOptions = <Given extends Rule>(rule: Given, { rules }: VerificationOptions): Given => {
  const { checked = rule.checked, severity = rule.severity, inputValue } = rules[rule.ruleKeyword] ?? {};
  return {
    ...rule,
    checked,
    severity,
    ...(rule.inputValue !== undefined && typeof inputValue === 'number' && { inputValue }),
  };
};

const optionsFile = 'verifyDataModelOptions.json';

/**
 * The options of the last run. Before the first, they come from the target's own files of rules, where somebody has
 * written them.
 */
export const readVerificationOptions: Thunk<Promise<VerificationOptions>> =
  async function readVerificationOptionsAction(dispatch, getState, { host }) {
    const findFile = async (name: string) => {
      const path = await dispatch(getOptionsFilePath(getState().mainModel.appTarget, name));
      return (await host.main.request('files:describe', { path })) ? path : '';
    };
    // The next run writes a damaged file anew.
    const stored: unknown = await dispatch(readRulesFile(await findFile(optionsFile), JSON.parse)).catch(
      () => undefined,
    );
    const { glossaryPath, propRulesPath, regExpRulesPath, rules } = isRecord(stored) ? stored : {};
    return {
      glossaryPath: textOf(glossaryPath) || getState().options.paths.glossaryPath,
      propRulesPath: textOf(propRulesPath) || (await findFile('attributePropertiesRules.json')),
      regExpRulesPath: textOf(regExpRulesPath) || (await findFile('regularExpressionRules.json')),
      rules: isRecord(rules) ? (rules as VerificationOptions['rules']) : {},
    };
  };

/** Saves the choice for the next run. This one has it already, so a failure is for the log only. */
export const saveVerificationOptions = (options: VerificationOptions): Thunk<Promise<void>> =>
  async function saveVerificationOptionsAction(dispatch, getState, { host }) {
    try {
      await dispatch(writeOptionsFile(getState().mainModel.appTarget, { name: optionsFile, options }));
    } catch (error) {
      host.main.push('log:write', { kind: 'warn', title: 'Keeping the choice of rules', data: toPlainError(error) });
    }
  };

/** Nothing without a path. A file that is missing or wrong fails with a sentence that names it. */
export const readRulesFile = <Content>(
  path: string,
  read: (text: string) => Content,
): Thunk<Promise<Content | undefined>> =>
  async function readRulesFileAction(_dispatch, _getState, { host }) {
    if (!path) return undefined;
    try {
      // A spreadsheet saves its CSV in the encoding of its country.
      return read(createDecoder()(fromBase64(await host.main.request('files:readBytes', { path })), true));
    } catch (error) {
      const message = getText('VERIFY_DATA_MODEL__UNREADABLE_FILE', {
        path,
        problem: toPlainError(error).message,
      });
      throw Object.assign(new Error(message), { code: 'UNREADABLE_RULES_FILE' });
    }
  };
