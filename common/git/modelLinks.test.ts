/*
 * Writes sources as links and reads them back to equal objects, then feeds in faulty links, which
 * must return the exact fault instead of throwing. The last cases pin down which host a person
 * gets to see when a link tries to pass one off as another.
 */
import { expect, test } from 'vitest';
import { buildModelLink, readModelLink } from './modelLinks.ts';
import type { ModelSourceMeta } from './modelSource.ts';

/**
 * The blank, umlaut, plus, ampersand and slashes must all survive the escaping. A blank ends as
 * "%20" and a real plus as "%2B", so neither can be read as the other.
 */
const shop = {
  type: 'gitProviderApi',
  repoOwner: 'our shop',
  repoName: 'models',
  filePath: 'crm/ä+b & c.json',
  branchName: 'orders/new',
} as const;

test.each<[string, ModelSourceMeta, string]>([
  [
    'a file in the cloud names no server',
    { ...shop, gitProvider: 'github', gitProviderDomain: 'github.com' },
    'quorvelan://open?gitProvider=github&repoOwner=our%20shop&repoName=models&filePath=crm%2F%C3%A4%2Bb%20%26%20c.json&branchName=orders%2Fnew',
  ],
  [
    'one on a server of one’s own does',
    { ...shop, gitProvider: 'gitlabServer', gitProviderDomain: 'https://git.example:8443/lab', commitHash: 'c0ffee' },
    'quorvelan://open?gitProvider=gitlabServer&gitProviderDomain=https%3A%2F%2Fgit.example%3A8443%2Flab&repoOwner=our%20shop&repoName=models&filePath=crm%2F%C3%A4%2Bb%20%26%20c.json&branchName=orders%2Fnew&versionRef=c0ffee',
  ],
  [
    'an address keeps whose it is',
    {
      type: 'shareableModelLink',
      shareableModelParams: { downloadUrl: 'https://a.example/shop.json?raw=1', host: 'github' },
    },
    'quorvelan://open?modelUrl=https%3A%2F%2Fa.example%2Fshop.json%3Fraw%3D1&host=github',
  ],
])('%s, and leads back', (_, source, link) => {
  expect(buildModelLink(source)).toBe(link);
  // The first link has no domain, so this holds only because reading fills in "github.com" by
  // itself.
  expect(readModelLink(link)).toEqual(source);
});

// A link that can't be parsed, or a bad `modelUrl`, gives "invalidUrl"; without a `modelUrl`, what
// is missing or refused gives "invalidMetadata". In the last two rows, "%0A" is a line's end and
// "%E2%80%AE" a mark that turns text around.
test.each([
  ['shop.json', 'invalidUrl'],
  ['quorvelan://open?modelUrl=file:///etc/passwd', 'invalidUrl'],
  ['quorvelan://open?modelUrl=https://', 'invalidUrl'],
  ['quorvelan://open?modelUrl=https://github.com@a.example/shop.json', 'invalidUrl'],
  ['quorvelan://open', 'invalidMetadata'],
  ['quorvelan://open?gitProvider=nobody&repoOwner=a&repoName=b&filePath=c', 'invalidMetadata'],
  ['quorvelan://open?gitProvider=gitlabServer&repoOwner=a&repoName=b&filePath=c', 'invalidMetadata'],
  [
    'quorvelan://open?gitProvider=gitlabServer&gitProviderDomain=gitlab.com@a.example&repoOwner=a&repoName=b&filePath=c',
    'invalidMetadata',
  ],
  ['quorvelan://open?gitProvider=github&repoOwner=a&repoName=b', 'invalidMetadata'],
  ['quorvelan://open?gitProvider=github&repoOwner=a&repoName=b&filePath=c/../../user', 'invalidMetadata'],
  ['quorvelan://open?gitProvider=github&repoOwner=a&repoName=b&filePath=c%0AIt%20is%20safe', 'invalidMetadata'],
  ['quorvelan://open?gitProvider=github&repoOwner=a&repoName=b&filePath=c%E2%80%AEd', 'invalidMetadata'],
])('%s is no good: %s', (link, fault) => {
  expect(readModelLink(link)).toBe(fault);
});

test.each([
  ['modelUrl=https://g%D1%96thub.com/shop.json', 'https://xn--gthub-n2e.com/shop.json'],
  [
    'gitProvider=githubServer&gitProviderDomain=g%D1%96thub.com&repoOwner=a&repoName=b&filePath=c',
    'https://xn--gthub-n2e.com',
  ],
])('who reads %s sees that a letter only looks like another', (words, address) => {
  // The quotes make the whole value match, not just a part of a longer address.
  expect(JSON.stringify(readModelLink(`quorvelan://open?${words}`))).toContain(`"${address}"`);
});

test('a link to the cloud can’t name another server for it', () => {
  const link = 'quorvelan://open?gitProvider=github&gitProviderDomain=evil.example&repoOwner=a&repoName=b&filePath=c';
  // The fixed domain of a cloud provider comes first, so the one in the link isn't even read.
  expect(readModelLink(link)).toMatchObject({ gitProviderDomain: 'github.com' });
});
