import { Suspense } from 'react';
import { useWindowState } from '../hooks.tsx';
import { findDialogView } from './dialogViews.tsx';

/** Shows the dialogs that operations wait for. */
export const DialogHost = () => {
  const open = useWindowState(({ dialogs }) => dialogs);
  return open.map(({ id, name, request, answer }) => {
    const View = findDialogView(name);
    return (
      <Suspense key={id}>
        <View request={request} onAnswer={answer} />
      </Suspense>
    );
  });
};
