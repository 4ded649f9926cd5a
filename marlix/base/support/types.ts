/*
 * Tests untyped values at run time without converting them, mostly as guards that also narrow the
 * static type.
 */
import type { Dict } from '../records.ts';

export const isArray: (value: any) => value is any[] = Array.isArray;

/** A dictionary, not a list. */
export const isDictionary = (value: any): value is Dict =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
export const isDict = isDictionary;

/**
 * Lists pass too, unlike in `isDictionary`; functions do not.
 */
export const isObject = (value: any): value is object => typeof value === 'object' && value !== null;
export const isString = (value: any): value is string => typeof value === 'string';
/**
 * NaN and the infinities fail, as does a numeric string such as '1.5'.
 */
export const isNumber = (value: any): value is number => Number.isFinite(value);
export const isInteger = (value: any): value is number => Number.isInteger(value);
/**
 * Booleans and NaN fail, although String() would accept them.
 */
export const isStringCoercible = (value: any): boolean => isString(value) || isNumber(value);

/** Whether there is a value that can have members. */
export const hasProps = (value: any): boolean => value !== undefined && value !== null;
