import { ArgumentsRequired, NotSupported } from '../../errors.ts';
import type { Dict, Market, Str } from '../../records.ts';
import { capitalize, deepExtend, isDictionary, omit, unCamelCase } from '../../support/index.ts';
import { DescriptionLink } from './description.ts';

/** What an endpoint takes: named fields, or the list that is sent as it stands. */
export type Params = Dict | unknown[];

interface MethodChoice<Name> {
  /** What holds without a setting, where that is not the first name: often the value of another option. */
  usual?: Str;
  /** What an unknown name stands for; without this it is refused. */
  otherwise?: Name;
  /** The exchange's own words for that refusal. */
  refusal?: string;
}

/** Our words for what is traded where. */
export const typesOfMarkets = new Set(['spot', 'margin', 'swap', 'future', 'option', 'linear', 'inverse']);

const symbolRequired = new Set(['createOrder', 'createOrders', 'fetchOHLCV']);

/** Reads settings: a call's params, then the option of the operation, then the instance's options. */
export class SettingsLink extends DescriptionLink {
  /** The arguments for which the empty text is a value, such as the name of the main account (argumentGuard.ts). */
  emptyArguments: string[] = [];

  handleOptionAndParams<Given extends Params>(
    params: Given,
    methodName: string,
    optionName: string,
    defaultValue?: any,
  ): [value: any, params: Given] {
    const defaultName = `default${capitalize(optionName)}`;
    const given = this.safeValue2(params, optionName, defaultName);
    if (given !== undefined) return [given, omit(params, optionName, defaultName)];
    const callerName = this.safeString(params, 'callerMethodName');
    const ofMethod = this.safeDict(this.options, callerName ?? methodName);
    const value =
      this.safeValue2(ofMethod, optionName, defaultName) ??
      this.safeValue2(this.options, optionName, defaultName, defaultValue);
    return [value, omit(params, 'callerMethodName')];
  }

  /** The same for an option with two names. The first is preferred, but what the call says wins over any option. */
  handleOptionAndParams2<Given extends Params>(
    params: Given,
    methodName: string,
    optionName1: string,
    optionName2: string,
    defaultValue?: any,
  ): [value: any, params: Given] {
    const [value, rest] = this.handleOptionAndParams(params, methodName, optionName1);
    const given = this.safeValue2(params, optionName1, optionName2, value);
    if (given !== undefined) return [given, omit(rest, optionName2)];
    return this.handleOptionAndParams(params, methodName, optionName2, defaultValue);
  }

  handleOption(methodName: string, optionName: string, defaultValue?: any): any {
    return this.handleOptionAndParams({}, methodName, optionName, defaultValue)[0];
  }

  /**
   * Which of the named endpoints or operations the setting `method` chooses, in camel or snake case. Only one of
   * these names comes back: a setting must not be able to call any member, a withdrawal for instance.
   */
  handleMethodAndParams<const Name extends string>(
    params: Dict,
    methodName: string,
    names: readonly Name[],
    { usual = names[0], otherwise, refusal }: MethodChoice<NoInfer<Name>> = {},
  ): [method: Name, params: Dict] {
    const [wanted, query] = this.handleOptionAndParams(params, methodName, 'method', usual);
    const method = names.find((name) => name === wanted || unCamelCase(name) === wanted) ?? otherwise;
    if (method !== undefined) return [method, query];
    const text =
      refusal ?? `${methodName}() does not support ${wanted}, ${names.join(' and ')} are supported`;
    throw new NotSupported(`${this.id} ${text}`);
  }

  handleParamString(params: Dict, key: string): [Str, Dict];
  handleParamString(params: Dict, key: string, defaultValue: string): [string, Dict];
  handleParamString(params: Dict, key: string, defaultValue?: string): [Str, Dict] {
    return taken(this.safeString(params, key), defaultValue, params, [key]);
  }

  handleParamString2(params: Dict, key1: string, key2: string): [Str, Dict];
  handleParamString2(params: Dict, key1: string, key2: string, defaultValue: string): [string, Dict];
  handleParamString2(params: Dict, key1: string, key2: string, defaultValue?: string): [Str, Dict] {
    return taken(this.safeString2(params, key1, key2), defaultValue, params, [key1, key2]);
  }

  handleParamInteger(params: Dict, key: string, defaultValue?: number): [number | undefined, Dict] {
    return taken(this.safeInteger(params, key), defaultValue, params, [key]);
  }

  handleParamInteger2(
    params: Dict,
    key1: string,
    key2: string,
    defaultValue?: number,
  ): [number | undefined, Dict] {
    return taken(this.safeInteger2(params, key1, key2), defaultValue, params, [key1, key2]);
  }

  handleParamBool(params: Dict, key: string, defaultValue?: boolean): [boolean | undefined, Dict] {
    return taken(this.safeBool(params, key), defaultValue, params, [key]);
  }

  handleParamBool2(
    params: Dict,
    key1: string,
    key2: string,
    defaultValue?: boolean,
  ): [boolean | undefined, Dict] {
    return taken(this.safeBool2(params, key1, key2), defaultValue, params, [key1, key2]);
  }

  handleMarketTypeAndParams(
    methodName: string,
    market?: Market,
    params: Dict = {},
    defaultValue?: string,
  ): [type: string, params: Dict] {
    const rest = omit(params, 'defaultType', 'type');
    const given = this.safeString2(params, 'defaultType', 'type') ?? market?.type ?? defaultValue;
    if (given !== undefined) return [given, rest];
    const ofMethod = this.safeValue(this.options, methodName);
    const type = typeof ofMethod === 'string' ? ofMethod : this.safeString2(ofMethod, 'defaultType', 'type');
    return [type ?? this.safeString2(this.options, 'defaultType', 'type', 'spot'), rest];
  }

  /**
   * For a request that has a `type` of its own: ours, with which one program asks all exchanges, must not replace it. The
   * exchange's own words may.
   */
  protected withoutMarketType(params: Dict): Dict {
    return typesOfMarkets.has(this.safeString(params, 'type', '')) ? omit(params, 'type') : params;
  }

  handleSubTypeAndParams(
    methodName: string,
    market?: Market,
    params: Dict = {},
    defaultValue?: string,
  ): [subType: Str, params: Dict] {
    const given = this.safeString2(params, 'subType', 'defaultSubType');
    if (given !== undefined) return [given, omit(params, 'subType', 'defaultSubType')];
    if (market?.linear) return ['linear', params];
    if (market?.inverse) return ['inverse', params];
    return [this.handleOption(methodName, 'subType', defaultValue), params];
  }

  handleMarginModeAndParams(
    methodName: string,
    params: Dict = {},
    defaultValue?: string,
  ): [marginMode: Str, params: Dict] {
    return this.handleOptionAndParams(params, methodName, 'marginMode', defaultValue);
  }

  getSupportedMapping(key: string, mapping: Dict = {}): any {
    const value = this.safeValue(mapping, key);
    if (value === undefined) throw new NotSupported(`${this.id} ${key} does not have a value in mapping`);
    return value;
  }

  checkRequiredArgument<Value>(
    methodName: string,
    argument: Value,
    argumentName: string,
    allowedValues: unknown[] = [],
  ): asserts argument is NonNullable<Value> {
    const isAllowed = allowedValues.length === 0 || allowedValues.includes(argument);
    if (this.valueIsDefined(argument) && isAllowed) return;
    const choice = allowedValues.length === 0 ? '' : `, one of (${allowedValues.join(', ')})`;
    throw new ArgumentsRequired(`${this.id} ${methodName}() requires a ${argumentName} argument${choice}`);
  }

  checkRequiredMarginArgument(methodName: string, symbol: Str, marginMode: Str): void {
    if (marginMode === 'isolated' && symbol === undefined) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires a symbol argument for isolated margin`,
      );
    }
    if (marginMode === 'cross' && symbol !== undefined) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() cannot have a symbol argument for cross margin`,
      );
    }
  }

  /** Works the described `features` out per market type; an entry may extend another by its name. */
  featuresGenerator(): void {
    const described = this.features;
    if (described === undefined) return;
    const ofContracts = (type: string) =>
      described[type] && {
        linear: this.featuresMapper(described, type, 'linear'),
        inverse: this.featuresMapper(described, type, 'inverse'),
      };
    this.features = {
      spot: this.featuresMapper(described, 'spot'),
      swap: ofContracts('swap'),
      future: ofContracts('future'),
      option: ofContracts('option'),
    };
  }

  featuresMapper(features: Dict, marketType: string, subType?: string): Dict | undefined {
    const ofType = this.safeDict(features, marketType);
    const entry = subType === undefined ? ofType : this.safeDict(ofType, subType);
    if (entry === undefined) return undefined;
    const { extends: parent, ...own } = entry;
    const complete = deepExtend(parent && this.featuresMapper(features, parent), own);
    if (complete.createOrder) completeCreateOrder(complete.createOrder, marketType);
    for (const [operation, abilities] of Object.entries(complete)) {
      if (operation !== 'sandbox' && isDictionary(abilities)) {
        abilities.symbolRequired ??= symbolRequired.has(operation);
      }
    }
    return complete;
  }

  /** One entry of `features`; the parameter may be an inner one, as in "timeInForce.GTC". */
  featureValueByType(
    marketType: Str,
    subType: Str,
    methodName?: Str,
    paramName?: Str,
    defaultValue?: any,
  ): any {
    const ofType = marketType === undefined ? undefined : this.safeDict(this.features, marketType);
    if (subType === undefined && marketType !== 'spot') return defaultValue;
    const entry = subType === undefined ? ofType : this.safeDict(ofType, subType);
    if (entry === undefined || methodName === undefined) return defaultValue ?? entry;
    const abilities = this.safeValue(entry, methodName);
    if (abilities === undefined || paramName === undefined) return defaultValue ?? abilities;
    const [name = '', innerName] = paramName.split('.');
    const ability = this.safeValue(abilities, name, defaultValue);
    return innerName !== undefined && isDictionary(ability)
      ? this.safeValue(ability, innerName, defaultValue)
      : ability;
  }
}

/** A value that was given leaves the params; a default leaves them as they are. */
function taken<Value>(
  value: Value | undefined,
  defaultValue: Value | undefined,
  params: Dict,
  keys: string[],
): [Value, Dict] {
  return value === undefined ? [defaultValue as Value, params] : [value, omit(params, keys)];
}

function completeCreateOrder(createOrder: Dict, marketType: string): void {
  const attached = createOrder.attachedStopLossTakeProfit;
  createOrder.stopLoss = isDictionary(attached) ? attached : undefined;
  createOrder.takeProfit = createOrder.stopLoss;
  if (marketType === 'spot') {
    createOrder.hedged = false;
    createOrder.leverage ??= false;
  }
  createOrder.timeInForce = { ...createOrder.timeInForce };
  if (typeof createOrder.timeInForce.GTC !== 'boolean') createOrder.timeInForce.GTC = true;
}
