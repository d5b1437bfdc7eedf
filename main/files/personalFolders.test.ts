/*
 * Feeds both parsers with text as the systems supply it, so neither a registry nor a settings file
 * is needed.
 */
import { expect, test } from 'vitest';
import { parseLinuxFolders, parseWindowsFolders } from './personalFolders.ts';

test('personal folders are where the system has put them', () => {
  // No line names the downloads, so they are missing from the result. A path without $HOME is
  // taken as it stands.
  const linux = '# made at login\nXDG_DESKTOP_DIR="$HOME/Schreibtisch"\nXDG_DOCUMENTS_DIR="/data/Dokumente"\n';
  expect(parseLinuxFolders(linux, '/home/ann')).toEqual({
    Desktop: '/home/ann/Schreibtisch',
    Documents: '/data/Dokumente',
  });

  const windows = [
    'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders',
    '    Desktop    REG_EXPAND_SZ    %USERPROFILE%\\OneDrive - Shop\\Desktop',
    '    Personal    REG_EXPAND_SZ    %USERPROFILE%\\OneDrive - Shop\\Dokumente',
    '    {374DE290-123F-4565-9164-39C4925E467B}    REG_EXPAND_SZ    D:\\Downloads',
  ].join('\r\n');
  // The variables are passed in, so the result doesn't depend on the environment of the test.
  expect(parseWindowsFolders(windows, { USERPROFILE: 'C:\\Users\\ann' })).toEqual({
    Desktop: 'C:\\Users\\ann\\OneDrive - Shop\\Desktop',
    Documents: 'C:\\Users\\ann\\OneDrive - Shop\\Dokumente',
    Downloads: 'D:\\Downloads',
  });
});
