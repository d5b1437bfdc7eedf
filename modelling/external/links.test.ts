/*
 * Tables of links, model paths and results pin down how a link becomes a full path, how a path
 * becomes a link again, and which computer reading it would contact. Everything is plain text and
 * no file is read, so Windows paths are covered on any system.
 */
import { expect, test } from 'vitest';
import { findHost, getPathToFile, splitReference, toLink } from './links.ts';

const from = (currentModelPath: string) => ({ currentModelPath, defaultModelPath: '/home/ann' });

test.each([
  ['../shared/people.json', '/models/shop/mine.json', '/models/shared/people.json'],
  ['.\\people.json', '/models/mine.json', '/models/people.json'],
  ['people.json', '', '/home/ann/people.json'],
  ['../people.json', 'C:\\models\\shop\\mine.json', 'C:\\models\\people.json'],
  ['file:///shared/my%20people.json', '/models/mine.json', '/shared/my people.json'],
  ['https://a.example/p.json', '/models/mine.json', 'https://a.example/p.json'],
  ['../p.json', 'https://a.example/v1/x/q.json', 'https://a.example/v1/p.json'],
  ['file:///etc/secret.json', 'https://a.example/q.json', 'https://a.example/etc/secret.json'],
  ['xx:a/../../s.json', 'https://a.example/q.json', 'https://a.example/xx%3Aa%2F..%2F..%2Fs.json'],
])('%s, named by %s, is %s', (link, model, path) => {
  expect(getPathToFile({ link }, from(model))).toBe(path);
});

// Roots are compared without case, so "C:" and "c:" count as one disk.
test.each([
  ['/models/shared/people.json', '/models/shop/mine.json', '../shared/people.json', 'relative'],
  ['C:\\models\\a\\people.json', 'c:\\models\\mine.json', 'a/people.json', 'relative'],
  ['D:\\people.json', 'C:\\mine.json', 'D:\\people.json', 'absolute'],
  ['https://a.example/p.json', '/mine.json', 'https://a.example/p.json', 'link'],
])('%s, seen from %s, is %s', (path, model, link, kind) => {
  expect(toLink(path, 'relative', from(model))).toEqual({ link, kind });
});

// Links are resolved first: in "//near/../far/a.json" the ".." drops "near", which leaves "far" as
// the computer.
test.each([
  ['//far/a.json', '\\\\far'],
  ['\\\\FAR\\a.json', '\\\\far'],
  ['file://far/a.json', '\\\\far'],
  ['file:////far/a.json', '\\\\far'],
  ['//near/../far/a.json', '\\\\far'],
  ['\\\\?\\C:\\..\\UNC\\far\\a.json', '\\\\?\\UNC\\far\\a.json'],
  ['http://near@far/a', 'far'],
  ['\\\\?\\C:\\a.json', undefined],
  ['/near/a.json', undefined],
])('reading %s calls %s', (link, host) => {
  expect(findHost(getPathToFile({ link }, from('')))).toBe(host);
});

test('a reference is a file and a place in it', () => {
  // A "#" followed by a later slash, as in "c#1/a.json#", belongs to the folder's name.
  expect(['a.json#/b', 'a.json', 'c#1/a.json#'].map(splitReference)).toEqual([
    { link: 'a.json', fragment: '/b' },
    { link: 'a.json', fragment: '/' },
    { link: 'c#1/a.json', fragment: '/' },
  ]);
});
