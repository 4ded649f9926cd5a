/*
 * Mounts the React app into the page's root element, inside a boundary that takes its place when
 * rendering throws.
 */
import { createRoot } from 'react-dom/client';
import { AppRoot } from './screens/AppRoot.tsx';
import { RenderErrorBoundary } from './screens/RenderErrorBoundary.tsx';

const page = document.getElementById('root')!;
// The boundary reports what it catches.
createRoot(page, { onCaughtError: () => {} }).render(
  <RenderErrorBoundary>
    <AppRoot />
  </RenderErrorBoundary>,
);
