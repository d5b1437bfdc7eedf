import { expect, test } from 'vitest';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { describeSessionFailure } from './describeFailure.ts';

const target = {
  ...exampleTarget,
  isReverseEngineeringEnabled: true,
  reverseEngineeringConfig: { config: { scenario: 'getDatabases' } },
};

test.each([
  [{ message: 'x'.repeat(130) }, { isReading: true }, 'x'.repeat(130)],
  [{ message: 'x'.repeat(131) }, { isReading: true }, `${'x'.repeat(130)}...`],
  [{ message: 'Bad value', code: 2 }, { isReading: true }, 'Bad value'],
  [{ message: 'Refused' }, { isConnecting: true }, expect.stringMatching(/^Cannot connect.*\nerror: Refused$/)],
  [{ message: 'No database', code: 'nothingToRead' }, { isConnecting: true }, 'No database'],
])('the sentence for a failure: case %#', (error, stage, message) => {
  expect(describeSessionFailure(target, { error, connection: {}, ...stage })).toMatchObject({ type: 'error', message });
});
