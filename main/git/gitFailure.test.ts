/*
 * Checks which code and message `createGitFailure` derives from what git has printed. The table
 * covers failures of a fetch, many of which match several patterns or contain words that must not
 * count. The last test covers the removal of progress lines from the message.
 */
import { expect, test } from 'vitest';
import { createGitFailure } from './gitFailure.ts';

/**
 * On its own this counts as an unreachable remote. The rows below append it to other messages to
 * show which of them overrule that.
 */
const disconnected =
  'send-pack: unexpected disconnect while reading sideband packet\nfatal: the remote end hung up unexpectedly';

// Where several patterns match, the last one in the list decides. "Connection refused" comes after
// "Could not read from remote repository", so the second row is `remoteUnreachable`. The third row
// has no words of the network, and there the same sentence outranks "Permission denied".
test.each([
  ["fatal: unable to access 'https://example.com/': Could not resolve host: example.com", 'remoteUnreachable'],
  [
    'ssh: connect to host example.com port 22: Connection refused\nfatal: Could not read from remote repository.',
    'remoteUnreachable',
  ],
  [
    'ann@example.com: Permission denied (publickey).\nfatal: Could not read from remote repository.',
    'couldNotReadFromRemoteRepository',
  ],
  [
    "fatal: unable to access 'https://example.com/': server verification failed: certificate signer not trusted.",
    'sslCertificateValidationFailed',
  ],
  [
    "fatal: unable to access 'https://example.com/': schannel: SEC_E_UNTRUSTED_ROOT (0x80090325) - The certificate chain was issued by an authority that is not trusted.",
    'sslCertificateValidationFailed',
  ],
  ["error: cannot open '.git/FETCH_HEAD': Permission denied", undefined],
  [`error: RPC failed; curl 56 Recv failure: Connection reset by peer\n${disconnected}`, 'remoteUnreachable'],
  [`error: RPC failed; curl 18 transfer closed with 985 bytes remaining to read\n${disconnected}`, 'remoteUnreachable'],
  ["fatal: unable to access 'https://example.com/': Empty reply from server", 'remoteUnreachable'],
  [`client_loop: send disconnect: Broken pipe\n${disconnected}`, 'remoteUnreachable'],
  [disconnected, 'remoteUnreachable'],
  // The network is all right where a proxy or the server refuses what it gets.
  [`error: RPC failed; HTTP 413 curl 22 The requested URL returned error: 413\n${disconnected}`, undefined],
  [`remote: fatal: unable to write loose object file: No space left on device\n${disconnected}`, undefined],
  ['remote: Connection timed out while checking the policy\n ! [remote rejected] main -> main', undefined],
])('of a fetch that says "%s", the code is %s', (errors, code) => {
  // The command matters: codes are only looked for if it talks to a remote, as a fetch does.
  const failure = createGitFailure(['fetch', 'origin'], { status: 128, output: '', errors });
  expect((failure as { readonly code?: string }).code).toBe(code);
});

// Git's line "Everything up-to-date" is dropped as progress, so only the fatal line remains,
// without its line break.
test('what a push says that was cut off has nothing of a success', () => {
  const errors = 'fatal: the remote end hung up unexpectedly\nEverything up-to-date\n';
  const failure = createGitFailure(['push', 'origin'], { status: 1, output: '', errors });
  expect(failure.message).toBe('fatal: the remote end hung up unexpectedly');
});
