import { ownValue } from '../../model/objects.ts';
import type { Thunk } from '../store/store.ts';

const imageTypes = {
  svg: 'svg+xml',
  png: 'png',
  jpg: 'jpeg',
  jpeg: 'jpeg',
  gif: 'gif',
  webp: 'webp',
  bmp: 'bmp',
  ico: 'x-icon',
};

/** A logo that can't be read costs no document. Only an image goes into it: others will get the file. */
export const readLogo = (path: string): Thunk<Promise<string | undefined>> =>
  async function readLogoAction(_dispatch, _getState, { host }) {
    if (!path) return undefined;
    const type = ownValue(imageTypes, path.split('.').at(-1)?.toLowerCase() ?? '');
    const bytes = type && (await host.main.request('files:readBytes', { path }).catch(() => undefined));
    if (bytes) return `data:image/${type};base64,${bytes}`;

    const problem = `Unable to read the logo ${path}`;
    host.main.push('log:write', { kind: 'info', title: 'Documentation', data: problem });
    host.unattended?.warn(problem);
    return undefined;
  };
