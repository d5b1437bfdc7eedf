/*
 * Checks which sentence a person reads for a failed session, depending on the stage and code of
 * the failure and on the settings of the connection. The function under test is pure, so a target
 * made from the example plugin is all it needs.
 */
import { expect, test } from 'vitest';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { text } from '../../config/connections/forms/inputs.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { describeSessionFailure } from './describeFailure.ts';

/**
 * With 'getDatabases' as its scenario, a refused connection is reported with the sentence that
 * begins with 'Cannot connect'.
 */
const target = {
  ...exampleTarget,
  isReverseEngineeringEnabled: true,
  reverseEngineeringConfig: { config: { scenario: 'getDatabases' } },
};

// While reading, 130 characters still pass whole and the 131st brings the cut. Code 2 changes
// nothing for this target, and 'nothingToRead' keeps its own message even while connecting.
test.each([
  [{ message: 'x'.repeat(130) }, { isReading: true }, 'x'.repeat(130)],
  [{ message: 'x'.repeat(131) }, { isReading: true }, `${'x'.repeat(130)}...`],
  [{ message: 'Bad value', code: 2 }, { isReading: true }, 'Bad value'],
  [{ message: 'Refused' }, { isConnecting: true }, expect.stringMatching(/^Cannot connect.*\nerror: Refused$/)],
  [{ message: 'No database', code: 'nothingToRead' }, { isConnecting: true }, 'No database'],
])('the sentence for a failure: case %#', (error, stage, message) => {
  expect(describeSessionFailure(target, { error, connection: {}, ...stage })).toMatchObject({ type: 'error', message });
});

test('a setting that the connection lacks is named beside what came of it', () => {
  // The pattern asks for at least one character, so an empty host is a fault.
  const host = text('host', 'Host', { validation: { regex: '.', message: 'is missing' } });
  const asking = { ...target, connectionConfig: [{ tab: 'Server', structure: [host] }] };
  const failure = { error: new Error('Cannot read undefined'), isConnecting: true };

  const describe = (connection: ConnectionInfo) => describeSessionFailure(asking, { ...failure, connection }).message;
  // The misspelt key leaves the host empty, and the fault stands before the reported message.
  expect(describe({ hots: 'db' })).toContain('"Host" is missing\nCannot read undefined');
  expect(describe({ host: 'db' })).not.toContain('missing');
});
