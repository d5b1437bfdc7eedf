/*
 * Draws the given view, or an empty canvas if there is none or while the view is still loading,
 * and passes errors that the boundary catches to `reportError`.
 */
import { Suspense, type ComponentType } from 'react';
import { Boundary } from './errors/Boundary.tsx';
import { reportError } from './errors/reportError.ts';
import { useWindowDispatch } from './hooks.tsx';

/** A place of the frame with what a feature put there. */
export const Filled = ({ View }: { readonly View: ComponentType | undefined }) => {
  const dispatch = useWindowDispatch();
  if (!View) return <div className="canvas" />;
  return (
    <Boundary onError={(error) => void dispatch(reportError(error))}>
      <Suspense fallback={<div className="canvas" />}>
        <View />
      </Suspense>
    </Boundary>
  );
};
