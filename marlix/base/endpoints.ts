/*
 * Derives the names of endpoint operations from the type of an endpoint table, at compile time
 * alone. `EndpointNames` walks the nested groups down to an HTTP method and appends each path in
 * capitalized form.
 */
import type { Dict } from './records.ts';

export type Endpoint = (params?: Dict | unknown[], context?: Dict) => Promise<any>;
type Method = 'get' | 'post' | 'put' | 'delete' | 'head' | 'patch';
type Separator = '/' | '-' | '_' | '.' | ':' | '{' | '}' | '@' | '=' | '?' | ',';

/** 'v5/account/wallet-balance' becomes 'V5AccountWalletBalance'. */
type PathName<
  Path extends string,
  Done extends string = '',
  Start extends boolean = true,
> = Path extends `${infer Char}${infer Rest}`
  ? Char extends Separator
    ? PathName<Rest, Done>
    : PathName<Rest, `${Done}${Start extends true ? Uppercase<Char> : Char}`, false>
  : Done;

/**
 * Paths may be listed in an array or be the keys of an object.
 */
type Paths<Leaves> = Leaves extends readonly string[] ? Leaves[number] : keyof Leaves & string;

/**
 * `{ private: { get: ['user/info'] } }` yields 'privateGetUserInfo': the first group keeps its
 * case, later parts are capitalized.
 */
type EndpointNames<Api, Group extends string = ''> = {
  [Key in keyof Api & string]: Key extends Method
    ? `${Group}${Capitalize<Key>}${PathName<Paths<Api[Key]>>}`
    : EndpointNames<Api[Key], Group extends '' ? Key : `${Group}${Capitalize<Key>}`>;
}[keyof Api & string];

/** The endpoint operations that an endpoint table gives its adapter, by name. */
export type Endpoints<Api> = { [Name in EndpointNames<Api>]: Endpoint };
