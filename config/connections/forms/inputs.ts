/*
 * Builds the inputs from which the forms in this folder are put together, along with the
 * validation rules they share. `ofType` fixes the type of an input and returns the function that
 * the tables call.
 */
import { getText } from '../../texts/getText.ts';
import type { ConnectionInput, InputOption, InputRule, InputType } from '../connection.ts';

type More = Partial<ConnectionInput>;

/**
 * `more` is spread last, so its keys win over the three set here.
 */
const ofType =
  (inputType: InputType) =>
  (inputKeyword: string, inputLabel: string, more: More = {}): ConnectionInput => ({
    inputType,
    inputKeyword,
    inputLabel,
    ...more,
  });

/** Inputs as the tables of forms write them: `text('host', 'Address', { validation: filled })`. */
export const text = ofType('text');
export const password = ofType('password');
export const checkbox = ofType('checkbox');
export const select = ofType('select');
export const file = ofType('file');
export const certificate = ofType('certificateFile');

export const optionsOf = (...values: readonly string[]): readonly InputOption[] =>
  values.map((value) => ({ value, label: value }));

/**
 * One visible character anywhere is enough: " a" passes, a lone space fails.
 */
export const filled: InputRule = { regex: String.raw`\S` };
/**
 * Accepts 0 to 65535, one alternative per range: 65535 matches the last, 65536 none.
 */
export const portNumber: InputRule = {
  regex: '^([0-9]{1,4}|[1-5][0-9]{4}|6[0-4][0-9]{3}|65[0-4][0-9]{2}|655[0-2][0-9]|6553[0-5])$',
};

export const nameInput = text('name', 'Name', {
  inputPlaceholder: 'Name',
  description: getText('DATABASE_CONNECTIONS___CONNECTION_NAME_DESCRIPTION'),
});
