import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import type { OpenVersions } from '../lifecycle/hooks.ts';
import type { Thunk } from '../store/store.ts';
import { createEmpty } from './gitComparison.ts';
import { openComparison } from './runComparison.ts';

/** Shows the open model beside its file. Answers what the person makes of both; nothing when they leave it. */
export const mergeVersions = ({ left, right, base, path }: OpenVersions): Thunk<Promise<Document | undefined>> =>
  async function mergeVersionsAction(dispatch, getState) {
    let merged: Document | undefined;
    const sides = {
      left: { title: getText('COMPARING___UNSAVED', { name: left.model.modelName }), document: left },
      right: { title: getFileName(path), note: path, path, document: right },
      // Without a common version, nobody can tell who has changed what: the person decides wherever both differ.
      base: base ?? createEmpty(left, getState().targets),
    };
    await dispatch(
      openComparison({
        files: [{ name: getFileName(path), read: () => Promise.resolve(sides) }],
        merge: {
          action: getText('COMPARING___SAVE_MERGED'),
          save: ([file]) =>
            function takeMergedAction() {
              merged = file?.merged;
              return Promise.resolve(merged !== undefined);
            },
        },
      }),
    );
    return merged;
  };
