import { useEffect, useState } from 'react';
import { reportError } from '../frame/errors/reportError.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';

/** What the latest task gave. The result of the one before stays until then, so that nothing flickers. */
export const useLatest = <Result,>(
  task: () => Promise<Result>,
): { readonly result?: Result; readonly isDue: boolean } => {
  const dispatch = useWindowDispatch();
  const [done, setDone] = useState<{ readonly task: unknown; readonly result: Result }>();

  useEffect(() => {
    let isLatest = true;
    task()
      .then((result) => isLatest && setDone({ task, result }))
      .catch((error: unknown) => (isLatest ? dispatch(reportError(error)) : undefined));
    return () => {
      isLatest = false;
    };
  }, [task, dispatch]);

  return { result: done?.result, isDue: done?.task !== task };
};
