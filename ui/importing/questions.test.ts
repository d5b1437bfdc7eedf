/*
 * Checks the questions of an import against a real store, with and without a person. One helper
 * dispatches a question and presses a button of its dialog; the table at the end runs with an
 * unattended host, where the answer must come from the options alone.
 */
import { expect, test } from 'vitest';
import type { Host } from '../host/host.ts';
import { namingConventionChanged } from '../store/options.ts';
import { createWindowStore, type Thunk } from '../store/store.ts';
import { askForReader, askHowShouldNamingOptionsBeApplied, showChoiceWarning } from './questions.ts';

const createStore = (nameCoupling: 'no' | 'businessToTechnical' | 'technicalToBusiness', isUnattended = false) => {
  // Its mere presence on the host marks a run as unattended. If false, the spread below adds
  // nothing.
  const unattended = isUnattended && { unattended: { report: () => {}, warn: () => {}, progress: () => {} } };
  const store = createWindowStore({ services: { host: { ...unattended } as unknown as Host } });
  const { namingConvention } = store.getState().options;
  store.dispatch(namingConventionChanged({ ...namingConvention, nameCoupling }));
  return store;
};

const answer = (operation: Thunk<Promise<unknown>>, button: string | undefined) => {
  // This coupling makes the question of names appear; with 'no' it would end before any dialog.
  const { dispatch, getState } = createStore('businessToTechnical');
  const asking = dispatch(operation);
  // Runs before anything is awaited, so the question must open its dialog within the dispatch
  // itself.
  getState().dialogs[0]?.answer(button);
  return asking;
};

/**
 * The unattended answer is true, so the false expected for 'no' can come from the button alone.
 */
const question = { title: '', markup: '', yes: 'Yes', no: 'No', unattendedAnswer: true };
const askForNames = askHowShouldNamingOptionsBeApplied({ isOfDatabase: false });

test('an import goes on after an answer, and ends without one', async () => {
  expect(await answer(showChoiceWarning(['a']), 'proceed')).toBeUndefined();
  await expect(answer(showChoiceWarning(['a']), 'cancel')).rejects.toMatchObject({ code: 'CANCELLED' });
  expect(await answer(askForNames, 'business')).toBe('business');
  await expect(answer(askForNames, undefined)).rejects.toMatchObject({ code: 'CANCELLED' });
  expect(await answer(askForReader(question), 'yes')).toBe(true);
  expect(await answer(askForReader(question), 'no')).toBe(false);
});

// The second and third rows differ just in the database, which turns the business names into
// technical ones.
test.each([
  ['no', false, undefined],
  ['businessToTechnical', false, 'business'],
  ['businessToTechnical', true, 'technical'],
  ['technicalToBusiness', false, 'technical'],
] as const)(
  'a command whose names are coupled "%s" takes them, of a database: %s, as %s',
  async (coupling, isOfDatabase, expected) => {
    const { dispatch } = createStore(coupling, true);

    expect(await dispatch(askHowShouldNamingOptionsBeApplied({ isOfDatabase }))).toBe(expected);
  },
);
