/*
 * Sends a question to a model or search service and turns the outcome into a `ServiceAnswer`: a
 * status with its body, or a silence with its cause. Names, quota and search questions become one
 * request that goes straight to `send`. A question about a model goes through `greet`, which calls
 * `send` inside `gettingAlong` and returns the answer of the last attempt.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import { textOf } from '../../../base/net/shared/decode-text';
import type { ServiceAnswer, ServiceQuestion } from '../../../shell/bridge/shared/types';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { isWebAddress } from '../shared/address';
import { testFailure } from '../shared/connection-test';
import { gettingAlong } from '../shared/getting-along';
import { ModelError } from '../shared/model-error';
import { listRequest, type ModelRequest, modelRequest, speaksAnthropic } from '../shared/model-request';
import { fetchMoved } from '../shared/moved-service';
import { quotaQuery } from '../shared/plan-quota';
import { searchTestRequest } from '../shared/search-services';

/**
 * Limits one `send`, so each attempt within `greet` gets this time anew.
 */
const LIMIT_MS = 15_000;
/** The least that a model can be asked. */
const GREETING = { messages: [{ role: 'user', content: 'hi' }], max_tokens: 5 };

/** Asks a service that the user may not have stored yet. A page chooses whom, but never what is asked. */
export async function askService(question: ServiceQuestion, fetch: typeof globalThis.fetch): Promise<ServiceAnswer> {
  if (question.about === 'model') return greet(question.endpoint, fetch);
  const request = requestFor(question);
  // `quotaQuery` may have no request for a base address; that is answered like an address that
  // isn't a web address.
  return request ? send(request, fetch) : { silence: 'address' };
}

function requestFor(question: Exclude<ServiceQuestion, { about: 'model' }>): ModelRequest | undefined {
  if (question.about === 'search') return searchTestRequest(question.provider, question.apiKey);
  const { about, endpoint } = question;
  return about === 'names' ? listRequest(endpoint) : quotaQuery(endpoint.baseUrl, endpoint.apiKey)?.request;
}

/** Asks like those who use the model later: a service that is good for them is good here. */
async function greet(endpoint: ModelEndpointConfig, fetch: typeof globalThis.fetch): Promise<ServiceAnswer> {
  // Stands only if `gettingAlong` ends before an attempt has been answered.
  let answer: ServiceAnswer = { silence: 'unreachable' };
  const call = { endpoint, anthropic: speaksAnthropic(endpoint.baseUrl), body: GREETING };
  await gettingAlong(call, async (asked) => {
    answer = await send(modelRequest(asked), fetch);
    const failure = testFailure(answer);
    // Throwing tells `gettingAlong` that the attempt failed. A 403 keeps its status, while a 200
    // whose body fails the test is passed on as null. A silence has no status and isn't thrown, so
    // the attempt ends there.
    if (failure && 'status' in answer)
      throw new ModelError(answer.status < 300 ? null : answer.status, failure, answer.body);
  }).catch(() => {});
  return answer;
}

async function send(request: ModelRequest, fetch: typeof globalThis.fetch): Promise<ServiceAnswer> {
  if (!isWebAddress(request.url)) return { silence: 'address' };
  const signal = AbortSignal.timeout(LIMIT_MS);
  try {
    const response = await fetchMoved(fetch, request, signal);
    return { status: response.status, body: await textOf(response) };
  } catch (error) {
    // Asks the signal, not the error, so that running out of time counts as a timeout whatever was
    // thrown.
    return signal.aborted ? { silence: 'timeout' } : { silence: 'unreachable', reason: errorMessage(error) };
  }
}
