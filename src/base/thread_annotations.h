// Annotations for clang's thread-safety check. They say which lock guards a member, and which lock
// a function needs. Other compilers ignore them.
#pragma once

#if defined(__clang__)
#define RYX_THREAD_ATTRIBUTE(x) __attribute__((x))
#else
#define RYX_THREAD_ATTRIBUTE(x)
#endif

// Marks a class that is a lock. `name` is what the check calls it in its messages.
#define CAPABILITY(name) RYX_THREAD_ATTRIBUTE(capability(name))
// Marks a class whose objects hold a lock as long as they live.
#define SCOPED_CAPABILITY RYX_THREAD_ATTRIBUTE(scoped_lockable)

// Marks a member that is only read and written while the lock is held.
#define GUARDED_BY(lock) RYX_THREAD_ATTRIBUTE(guarded_by(lock))
// Marks a pointer. What it points at is only read and written while the lock is held.
#define PT_GUARDED_BY(lock) RYX_THREAD_ATTRIBUTE(pt_guarded_by(lock))

// Marks a function whose caller holds the lock alone.
#define REQUIRES(...) RYX_THREAD_ATTRIBUTE(requires_capability(__VA_ARGS__))
// Marks a function whose caller holds the lock, alone or together with other readers.
#define REQUIRES_SHARED(...) RYX_THREAD_ATTRIBUTE(requires_shared_capability(__VA_ARGS__))
// Marks a function whose caller must not hold the lock.
#define EXCLUDES(...) RYX_THREAD_ATTRIBUTE(locks_excluded(__VA_ARGS__))

// Marks a function that takes the lock and returns with it.
#define ACQUIRE(...) RYX_THREAD_ATTRIBUTE(acquire_capability(__VA_ARGS__))
// Marks a function that releases the lock.
#define RELEASE(...) RYX_THREAD_ATTRIBUTE(release_capability(__VA_ARGS__))
// Marks a function that takes the lock as one of several readers.
#define ACQUIRE_SHARED(...) RYX_THREAD_ATTRIBUTE(acquire_shared_capability(__VA_ARGS__))
// Marks a function that releases the lock for one reader.
#define RELEASE_SHARED(...) RYX_THREAD_ATTRIBUTE(release_shared_capability(__VA_ARGS__))
// Marks a function that tries to take the lock. The macro's first argument is what the function
// returns if it got the lock.
#define TRY_ACQUIRE(...) RYX_THREAD_ATTRIBUTE(try_acquire_capability(__VA_ARGS__))

// Turns the check off in a function whose locking it can't follow. Say why beside it.
#define NO_THREAD_SAFETY_ANALYSIS RYX_THREAD_ATTRIBUTE(no_thread_safety_analysis)
