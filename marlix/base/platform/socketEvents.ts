/** What a socket reports; a frame is a text, or the bytes of a binary frame. */
export interface SocketEvents {
  onOpen(): void;
  /** Tells whether somebody has got a result by it, and may now want the next frame. */
  onMessage(frame: string | Uint8Array): boolean;
  onError(error: unknown): void;
  onClose(event: { code: number; reason: string }): void;
  onPing?(): void;
  onPong?(): void;
  onUpgrade?(): void;
}

export interface Socket {
  isOpen(): boolean;
  /** Reports when the text is written, or the error that prevented it. */
  send(text: string, done: (error?: Error) => void): void;
  /** Sends a ping of the protocol; missing where the platform cannot. */
  ping?(): void;
  /** Says goodbye and waits for the answer. */
  close(): void;
  /** Ends the connection, or the attempt to make one, at once. */
  abort(): void;
}

/** What a request to open a socket can carry; a page can only choose the protocols. */
export interface SocketOptions {
  headers?: { [name: string]: string };
  agent?: any;
}
