/** The peer took longer than allowed, for the head of its answer or for the body. */
export class HttpTimeout extends Error {
  override readonly name = 'HttpTimeout';
}

/** The connection failed or broke off, or the answer was unreadable; `cause` holds the reason. */
export class HttpTransportFailure extends Error {
  override readonly name = 'HttpTransportFailure';
}
