import { useEffect, useMemo, useRef, useState } from 'react';
import { createCancellation } from '../../common/cancellation.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { isEqual } from '../../common/records.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { writePanelScript, type PanelScript } from './panelScript.ts';
import type { Panel } from './panels.ts';
import { getUsualOptions } from './scriptRun.ts';

interface Outcome extends Partial<PanelScript> {
  readonly failure?: string;
}

export interface ShownScript extends Outcome {
  /** Whether a newer script is being written. */
  readonly isWriting: boolean;
  /** Resolves with the script of the model as it is now, once that is written. */
  readonly waitForScript: () => Promise<Outcome>;
  readonly retry: () => void;
}

/** In milliseconds: while a person types into a property, no script is begun. */
const pauseAfterEdit = 150;

/**
 * The panel's script, kept up with the model. A script that is no longer wanted is cancelled, so it never lands in the
 * panel of another. Those of the other formats are kept for as long as the model stays as it is.
 */
export const usePanelScript = (panel: Panel): ShownScript => {
  const dispatch = useWindowDispatch();
  const model = useWindowState(({ mainModel }) => mainModel);
  const options = useWindowState(getUsualOptions, isEqual);
  const [attempt, setAttempt] = useState(0);
  const key = JSON.stringify(panel);
  const written = useMemo(
    () => ({ model, options, attempt, scripts: new Map<string, Outcome>() }),
    [model, options, attempt],
  );
  const [last, setLast] = useState<{ readonly key: string; readonly script: Outcome }>();
  const known = written.scripts.get(key);
  const before = last?.key === key ? last.script : undefined;
  const pause = before ? pauseAfterEdit : 0;

  useEffect(() => {
    if (known) return undefined;
    const controller = new AbortController();
    const write = async () => {
      const script = await dispatch(writePanelScript(JSON.parse(key), controller.signal)).catch((error: unknown) => ({
        failure: toPlainError(error).message,
      }));
      if (controller.signal.aborted) return;
      written.scripts.set(key, script);
      setLast({ key, script });
    };
    const timer = setTimeout(write, pause);
    return () => {
      clearTimeout(timer);
      controller.abort(createCancellation());
    };
  }, [dispatch, written, key, known, pause]);

  const latest = useRef(known);
  const waiting = useRef<((script: Outcome) => void)[]>([]);
  useEffect(() => {
    latest.current = known;
    if (known) for (const resolve of waiting.current.splice(0)) resolve(known);
  }, [known]);
  const waitForScript = () =>
    new Promise<Outcome>((resolve) => void (latest.current ? resolve(latest.current) : waiting.current.push(resolve)));

  return { ...(known ?? before), isWriting: !known, waitForScript, retry: () => setAttempt(attempt + 1) };
};
