import { errorFieldsIn } from '../json.ts'
import { serviceApiError, serviceBadResponse, serviceNetworkError, serviceTimeoutError } from '../service-errors.ts'
import type { ChatWire } from './chat.ts'

/** The service chooses the model itself and takes every request as it is. */
export const SERVICE_WIRE: ChatWire = {
  path: '/v1/chat/completions',
  capsAtQuota: true,
  body: (params, stream) => ({ ...params, stream }),
  readError: errorFieldsIn,
  apiError: serviceApiError,
  networkError: serviceNetworkError,
  timeoutError: serviceTimeoutError,
  badResponse: serviceBadResponse,
  badAnswer: serviceBadResponse
}
