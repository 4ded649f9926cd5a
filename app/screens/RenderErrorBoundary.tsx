/*
 * Catches what its children throw while rendering and draws an error card in their place. React
 * first calls getDerivedStateFromError, which switches render to the card, then componentDidCatch,
 * which adds the component stack and logs the error. The only way back to the app is a reload.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';

interface State {
  /**
   * The error is wrapped in an object, so that even a thrown null or undefined counts as a
   * failure.
   */
  failure?: { error: unknown };
  info: string;
}

const shownStackLines = 6;

/** Shows what happened, in place of a blank page, when a screen cannot be drawn. */
export class RenderErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { info: '' };

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { failure: { error } };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    const stack = componentStack ?? '';
    // Splitting at the line breaks also drops each line's indentation; a stack of 40 lines is cut
    // to its first six.
    this.setState({ info: stack.trim().split(/\n\s*/).slice(0, shownStackLines).join('\n') });
    // oxlint-disable-next-line no-console
    console.error('Tallora Renderfehler:', error, stack);
  }

  override render() {
    const { failure, info } = this.state;
    if (!failure) return this.props.children;
    // Anything can be thrown, not only an Error: a plain string has no message or stack, so its
    // text is shown and copied instead.
    const { message, stack } = (failure.error ?? {}) as Partial<Error>;
    const text = String(failure.error);
    const copy = () => void navigator.clipboard?.writeText(stack || text).catch(() => {});
    return (
      <main className="screen">
        <section className="card crash" role="alert">
          <h1>Da ist etwas schiefgegangen</h1>
          <p>
            Die Ansicht konnte nicht aufgebaut werden. Deine Daten sind davon nicht betroffen — Verbindungen
            bleiben gespeichert.
          </p>
          <pre>{message || text}</pre>
          {info && <pre className="muted">{info}</pre>}
          <div className="actions">
            <button type="button" className="primary" onClick={() => location.reload()}>
              Neu laden
            </button>
            <button type="button" onClick={copy}>
              Fehlertext kopieren
            </button>
          </div>
        </section>
      </main>
    );
  }
}
